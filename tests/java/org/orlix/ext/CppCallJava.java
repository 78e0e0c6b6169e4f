package org.orlix.ext;

public class CppCallJava {
    public static native void onBranchLinkUrlCreated(String link);
}
