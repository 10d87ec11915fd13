import com.qel.processor.monitoring.TMONITORING;
import java.io.IOException;
import java.io.PrintStream;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.Base64;
import java.util.List;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/**
 * A small host: replays a recording through the library and prints one line for each answer.
 *
 * <p>The recording is a working directory with the recorder's files and the signal in "signal.ecg".
 */
public class Replay {
    private static final int SAMPLES_PER_SECOND = 250;
    private static final int BYTES_PER_SAMPLE = 2;
    static final int SECONDS_AT_REST = 10;

    public static void main(String[] args) throws IOException {
        List<String> paths = new ArrayList<>(Arrays.asList(args));
        boolean raw = paths.remove("--raw");
        if (paths.size() != 1) {
            System.err.println("usage: Replay [--raw] DIRECTORY");
            System.exit(2);
        }
        Path directory = Path.of(paths.get(0));
        if (!Files.isReadable(directory.resolve("signal.ecg"))) {
            System.err.println("There is no signal.ecg in " + directory);
            System.exit(1);
        }
        byte[] signal = Files.readAllBytes(directory.resolve("signal.ecg"));
        int bytesPerSecond = bytesPerSecond(directory);
        PrintStream out = new PrintStream(System.out, true, StandardCharsets.UTF_8);

        TMONITORING library = new TMONITORING();
        out.printf("%s (%d)%n", fromBase64(text(library.getDescription())), library.getVersion());

        int position = 0;
        String start;
        do { // noisy seconds are refused: the next ten may do
            int end = Math.min(signal.length, position + SECONDS_AT_REST * bytesPerSecond);
            start = text(library.Initialize(utf8(directory.toString()), Arrays.copyOfRange(signal, position, end)));
            position = end;
            out.println(raw ? start : describeStart(start));
        } while (start != null && !hasStarted(start) && position < signal.length);
        if (!hasStarted(start)) System.exit(1);

        byte[] settings = utf8("{\"stLevel\": 1}");
        while (position < signal.length) {
            int end = Math.min(signal.length, position + bytesPerSecond);
            String answer = text(library.AddPortion(Arrays.copyOfRange(signal, position, end), settings));
            position = end;
            out.println(raw ? answer : describePortion(position / bytesPerSecond, answer));
        }
        library.Finalize();
    }

    private static boolean hasStarted(String answer) {
        return "0".equals(value(answer, "exitcode"));
    }

    private static String describeStart(String answer) {
        Path log = Path.of("log/monitoring.log").toAbsolutePath();
        if (answer == null) return "start   the recording can't be read: see " + log;
        if (!hasStarted(answer)) return "start   the ECG at rest can't be analysed";
        return "start   heart rate " + value(answer, "heartRate") + measured("   ST", stValues(answer), "mm");
    }

    private static String describePortion(int second, String answer) {
        if (answer == null) return String.format("%5d s   no answer: the memory is full", second);
        String error = value(answer, "LOG");
        if (error != null) return String.format("%5d s   %s", second, fromBase64(error));
        return String.format("%5d s   heart rate %3s", second, value(answer, "heartRate"))
                + measured("   PQ", value(answer, "pq"), "s")
                + measured("   QRS", value(answer, "qrs"), "s")
                + measured("   QT", value(answer, "qt"), "s")
                + "   extrasystoles " + value(answer, "vent_count") + " V " + value(answer, "svent_count") + " SV"
                + "   pauses " + value(answer, "pause_count")
                + measured("   ST", stValues(answer), "mm")
                + conclusions(answer);
    }

    private static String measured(String name, String value, String unit) {
        return value == null ? "" : name + " " + value + " " + unit;
    }

    /** The ST level of each lead, or null when there is none yet. */
    private static String stValues(String answer) {
        return joined(answer, "val\\d+", " ");
    }

    private static String conclusions(String answer) {
        String lines = joined(answer, "text\\d+", "");
        return lines == null ? "" : "  " + lines;
    }

    // The answers hold nothing but strings, so these few patterns read all that is printed here.

    private static String value(String answer, String name) {
        return joined(answer, Pattern.quote(name), "");
    }

    private static String joined(String answer, String names, String separator) {
        if (answer == null) return null;
        Matcher member = Pattern.compile("\"" + names + "\" ?: ?\"([^\"]*)\"").matcher(answer);
        List<String> values = new ArrayList<>();
        while (member.find()) values.add(member.group(1));
        return values.isEmpty() ? null : String.join(separator, values);
    }

    static int bytesPerSecond(Path directory) throws IOException {
        return SAMPLES_PER_SECOND * BYTES_PER_SAMPLE * leadsOf(directory);
    }

    private static int leadsOf(Path directory) throws IOException {
        Path file = directory.resolve("Pacient.dta");
        if (!Files.exists(file)) return 3; // as the older recorders, which leave another description
        String description = Files.readString(file, StandardCharsets.ISO_8859_1);
        Matcher leads = Pattern.compile("(?im)^\\s*LeadsCount\\s*=\\s*\\+?(\\d+)").matcher(description);
        return leads.find() ? Integer.parseInt(leads.group(1)) : 3;
    }

    static byte[] utf8(String text) {
        return text.getBytes(StandardCharsets.UTF_8);
    }

    private static String text(byte[] bytes) {
        return bytes == null ? null : new String(bytes, StandardCharsets.UTF_8);
    }

    private static String fromBase64(String text) {
        return text == null ? null : new String(Base64.getDecoder().decode(text), StandardCharsets.UTF_8);
    }
}
