package org.ostrel.VQ;

import com.smartfoxserver.v2.entities.data.ISFSObject;

/** The same client's line to a kingdom that the player visits; it answers at once. */
public class NetAdvanced {
    static boolean isConnected() { return true; }
    static void disconnect() {}
    static void send(String command, ISFSObject params) { nativeOnResponse(Net.replyTo(command)); }

    public static native void nativeOnResponse(long dictionary);
}
