package com.smartfoxserver.v2.entities.data;

import java.util.Collection;

/** As much of the network client's object as the library fills in; it notes the calls. */
public class ISFSObject {
    private final StringBuilder text = new StringBuilder();

    private void note(String kind, String key, Object value) { text.append(text.length() > 0 ? " " : "").append(key).append(kind).append(value); }
    public void putInt(String key, int value) { note("=int:", key, value); }
    public void putBool(String key, boolean value) { note("=bool:", key, value); }
    public void putFloat(String key, float value) { note("=float:", key, value); }
    public void putUtfString(String key, String value) { note("=", key, value); }
    public void putSFSObject(String key, ISFSObject value) { note("=", key, value); }
    public void putSFSArray(String key, ISFSArray value) { note("=", key, value); }
    public void putByteArray(String key, byte[] value) { note("=bytes", key, value.length > 0 ? "" : ":none"); }
    public void putIntArray(String key, Collection<?> value) { note("=ints:", key, value); }
    @Override public String toString() { return "{" + text + "}"; }
}
