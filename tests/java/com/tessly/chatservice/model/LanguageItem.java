package com.tessly.chatservice.model;

public class LanguageItem {
    public String key, langValue;
}
