package com.smartfoxserver.v2.entities.data;

public class ISFSArray {
    private final StringBuilder text = new StringBuilder();

    private void note(Object value) { text.append(text.length() > 0 ? " " : "").append(value); }
    public void addInt(int value) { note(value); }
    public void addUtfString(String value) { note(value); }
    public void addSFSObject(ISFSObject value) { note(value); }
    @Override public String toString() { return "[" + text + "]"; }
}
