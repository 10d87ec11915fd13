package com.qel.processor.monitoring;

/**
 * The monitoring library as a Java host calls it: {@link #Initialize} once for a recording, then {@link #AddPortion} for
 * each new piece of signal, then {@link #Finalize}. One thread at a time; there is one recording in a process.
 *
 * <p>Signal is signed 16-bit little-endian samples in microvolts, 250 a second, the leads of a moment one after another.
 * docs/hosts.md describes the working directory, the answers and the failures.
 */
public class TMONITORING {
    static {
        System.loadLibrary("qelmonitoringprocessor");
    }

    /**
     * Starts a recording, and forgets the one before.
     *
     * @param path working directory of the recording (UTF-8), with the description that the recorder left there
     * @param data the first 10 seconds of signal: the ECG at rest that all later beats are compared with
     * @return a JSON object (UTF-8) whose "exitcode" is "0" when monitoring has started; null when an argument is
     *     empty, the recording's description or header can't be read, or its files can't be written
     */
    public native byte[] Initialize(byte[] path, byte[] data);

    /**
     * Adds new signal and returns the state of the recording.
     *
     * @param portion whole moments, best a second and at most 20 seconds; the analysis runs after every 100 moments
     * @param settings a JSON object (UTF-8) with the number "stLevel": 0 reports no ST changes, 0.1 to 1 those
     *     from 0.6 mm on, 1.1 to 25.5 those from 1 mm on
     * @return a JSON object (UTF-8) with heart rate, intervals, counts, ST levels and conclusions; with a member "LOG"
     *     (Base64), and zeros for all values, when the portion could not be taken
     */
    public native byte[] AddPortion(byte[] portion, byte[] settings);

    /** Does nothing: a recording stays as it is until the next one starts. */
    public native void Finalize();

    /** What the library does: a Russian sentence in UTF-8, encoded as Base64. */
    public native byte[] getDescription();

    public native int getVersion();

    /** Returns a + b: a host's quickest check that the library answers. Throws when the sum overflows. */
    public native int summ(int a, int b);
}
