#pragma once
// Notices that several files post or hear; behind each, what it carries. Scripts and Java know them by their texts.

namespace notice {
constexpr char accountLinked[] = "UserBindOK";
constexpr char linkCancelled[] = "UserBindCancel";
constexpr char platformAnswered[] = "onResponsed3rdPlatform";  // String: JSON
constexpr char accountWarningBack[] = "msg_ret_waring_acc";
constexpr char flagChanged[] = "ModifyNationalFlag";
constexpr char portraitUrlCame[] = "MSG_GetHeadImgUrl";  // String
constexpr char portraitUploaded[] = "MSG_UPLOADIMAGE_BACK";
constexpr char veteranOffer[] = "Veteran_Player_Import";  // Integer: its state
constexpr char feedbackOpened[] = "TESTFEEDBACK_OPEN";
constexpr char feedbackChanged[] = "TESTFEEDBACK_DATACHANGE";  // Dictionary: index, suggestion
}
