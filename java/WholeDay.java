import com.qel.processor.monitoring.TMONITORING;
import java.io.IOException;
import java.lang.management.ManagementFactory;
import java.lang.management.ThreadMXBean;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.List;
import java.util.regex.Pattern;
import java.util.zip.CRC32;

/**
 * A host that uses the library as a ward does: it plays a recording over and over for so many hours, prints a line for
 * each, and fails when something is wrong. Another patient is monitored before and after, and must get the same answers.
 * scripts/whole-day runs it.
 */
public class WholeDay {
    private static final int SECONDS_PER_HOUR = 3600;
    /** The library analyses so much of a recording; afterwards its answers keep their last values. */
    private static final int ANALYSED_HOURS = 24;
    private static final int ANALYSED_BEATS = 259_200;

    /** What the tables keep of a beat, with a little to spare; and what a Java machine takes or frees on its own. */
    private static final int BYTES_PER_BEAT = 700;
    private static final double SPARE_MEGABYTES = 6;
    /** On a machine with other work the same hour can take this many times as long. */
    private static final double COST_TOLERANCE = 2;

    private static final String[] COUNTS = {"vent_count", "svent_count", "pause_count"};
    private static final Path LOG = Path.of("log/monitoring.log");
    private static final ThreadMXBean THREAD = ManagementFactory.getThreadMXBean();
    private static final TMONITORING LIBRARY = new TMONITORING();

    public static void main(String[] args) throws IOException {
        if (args.length != 3) {
            System.err.println("usage: WholeDay HOURS DIRECTORY OTHER_DIRECTORY");
            System.exit(2);
        }
        int hours = Integer.parseInt(args[0]);
        Recording patient = new Recording(Path.of(args[1]));
        Recording other = new Recording(Path.of(args[2]));

        long answersInFreshProcess = other.playOnce();
        double memoryBefore = residentMegabytes();
        monitor(patient, hours);
        check(other.playOnce() == answersInFreshProcess, "the next patient gets other answers than in a fresh process");
        double memoryKept = residentMegabytes() - memoryBefore;
        System.out.printf("The next patient gets the same answers as in a fresh process; %.1f MB are kept.%n", memoryKept);
        check(memoryKept < SPARE_MEGABYTES, "the memory of a recording is not given back");
    }

    private static void monitor(Recording patient, int hours) throws IOException {
        patient.start();
        double memoryAtStart = residentMegabytes();
        List<Double> costs = new ArrayList<>();
        System.out.println("hour   CPU s   slowest ms   added MB    beats       V      SV  pauses  answers");
        for (int hour = 1; hour <= hours; ++hour) {
            boolean wasFull = hour > ANALYSED_HOURS || patient.beats >= ANALYSED_BEATS;
            double memoryBefore = residentMegabytes();
            patient.playUntil(hour * SECONDS_PER_HOUR);
            double memory = residentMegabytes();
            System.out.printf("%4d %7.2f %12.2f %10.1f %8.0f %7d %7d %7d  %08x%n", hour, patient.cost, patient.slowest * 1000,
                    memory - memoryAtStart, patient.beats, patient.counts[0], patient.counts[1], patient.counts[2],
                    patient.answers.getValue());
            costs.add(patient.cost);

            check(memory - memoryAtStart < patient.beats * BYTES_PER_BEAT / 1e6 + SPARE_MEGABYTES,
                    "memory grows by more than the beats need");
            check(!wasFull || memory - memoryBefore < 1, "memory grows although no beat is stored");
            patient.checkCounts(Math.min(hour, ANALYSED_HOURS) * SECONDS_PER_HOUR);
        }
        checkCosts(costs, Math.max(1, patient.secondsOfRound() / SECONDS_PER_HOUR));
    }

    /** The last hour, and the last one that is analysed, against the dearest in which the signal was still new. */
    private static void checkCosts(List<Double> costs, int hoursOfRound) {
        double limit = COST_TOLERANCE * costs.stream().limit(hoursOfRound).reduce(0.0, Math::max);
        for (int hour : new int[] {Math.min(costs.size(), ANALYSED_HOURS), costs.size()}) {
            check(costs.get(hour - 1) <= limit, "hour " + hour + " costs more than the first");
        }
    }

    /** A working directory with "signal.ecg", and with "events.txt" where the counts of a round are known. */
    private static class Recording {
        /** Of the latest playUntil: seconds of CPU time in the library, and those of its slowest portion. */
        double cost;
        double slowest;
        /** Since the start. The answers have no number of beats: it is summed up from their heart rates. */
        double beats;
        final int[] counts = new int[COUNTS.length];
        final CRC32 answers = new CRC32();

        private final Path directory;
        private final byte[] signal;
        private final int bytesPerSecond;
        private int second;

        Recording(Path directory) throws IOException {
            this.directory = directory;
            signal = Files.readAllBytes(directory.resolve("signal.ecg"));
            bytesPerSecond = Replay.bytesPerSecond(directory);
        }

        int secondsOfRound() {
            return signal.length / bytesPerSecond;
        }

        /** Returns a checksum of all answers. */
        long playOnce() throws IOException {
            start();
            playUntil(secondsOfRound());
            LIBRARY.Finalize();
            return answers.getValue();
        }

        void start() {
            second = Replay.SECONDS_AT_REST;
            beats = 0;
            Arrays.fill(counts, 0);
            answers.reset();
            byte[] rest = Arrays.copyOf(signal, second * bytesPerSecond);
            String answer = take(LIBRARY.Initialize(Replay.utf8(directory.toString()), rest));
            check(number(answer, "exitcode") == 0, "the recording does not start");
        }

        void playUntil(int end) throws IOException {
            byte[] settings = Replay.utf8("{\"stLevel\": 1}");
            cost = 0;
            slowest = 0;
            while (second < end) {
                int position = second++ % secondsOfRound() * bytesPerSecond;
                byte[] portion = Arrays.copyOfRange(signal, position, position + bytesPerSecond);
                long before = THREAD.getCurrentThreadCpuTime();
                byte[] answer = LIBRARY.AddPortion(portion, settings);
                double spent = (THREAD.getCurrentThreadCpuTime() - before) / 1e9;
                cost += spent;
                slowest = Math.max(slowest, spent);
                follow(take(answer));
                // An error of the analysis shows nowhere but in the log, which keeps a thousand lines.
                if (second % 200 == 0 || second == end) {
                    check(!Files.readString(LOG).contains("Exception"), "an error is in " + LOG.toAbsolutePath());
                }
            }
        }

        void checkCounts(int seconds) throws IOException {
            Path events = directory.resolve("events.txt");
            if (!Files.exists(events)) return;
            List<String> countsOfRound = Files.readAllLines(events);
            for (int i = 0; i < COUNTS.length; ++i) {
                int expected = seconds / secondsOfRound() * Integer.parseInt(countsOfRound.get(i));
                check(counts[i] == expected, COUNTS[i] + " should be " + expected);
            }
        }

        private String take(byte[] bytes) {
            check(bytes != null, "no answer in second " + second);
            answers.update(bytes);
            String answer = new String(bytes, StandardCharsets.UTF_8);
            if (!isWellFormed(answer) || answer.contains("\"LOG\"")) fail("second " + second + ": " + answer);
            return answer;
        }

        private void follow(String answer) {
            if (second <= ANALYSED_HOURS * SECONDS_PER_HOUR) {
                beats = Math.min(ANALYSED_BEATS, beats + number(answer, "heartRate") / 60.0);
            }
            for (int i = 0; i < COUNTS.length; ++i) counts[i] = number(answer, COUNTS[i]);
        }
    }

    // An answer is an object of texts and such objects. Each text is replaced by T, then from the inside each object by O.
    private static final Pattern OBJECT = Pattern.compile("\\{( T : [TO](, T : [TO])* )?}");

    private static boolean isWellFormed(String answer) {
        String[] pieces = answer.split("\"");
        String shape = pieces[0];
        for (int i = 2; i < pieces.length; i += 2) shape += "T" + pieces[i];
        while (OBJECT.matcher(shape).find()) shape = OBJECT.matcher(shape).replaceAll("O");
        return shape.equals("O") && answer.indexOf('\uFFFD') < 0;
    }

    private static int number(String answer, String name) {
        String key = "\"" + name + "\" : \"";
        check(answer.contains(key), "an answer has no " + name);
        int first = answer.indexOf(key) + key.length();
        return Integer.parseUnsignedInt(answer, first, answer.indexOf('"', first), 10);
    }

    private static double residentMegabytes() throws IOException {
        for (String line : Files.readAllLines(Path.of("/proc/self/status"))) {
            if (line.startsWith("VmRSS:")) return Long.parseLong(line.replaceAll("\\D", "")) * 1024 / 1e6;
        }
        throw new IOException("the system doesn't tell the resident memory");
    }

    private static void check(boolean holds, String otherwise) {
        if (!holds) fail(otherwise);
    }

    private static void fail(String message) {
        System.err.println("FAILED: " + message);
        System.exit(1);
    }
}
