package com.tesslytech.kiv.sns;

public class SNSHelper {}
