#pragma once
// A photo as the player's portrait: picked on the phone, sent to the picture service, and then named to the game server, which has it
// looked at. `notice::portraitUploaded` says that something came of it.
#include "commands/CommandBase.h"

class HttpClient;
class HttpResponse;

class UploadImageController : public Ref {
public:
    static UploadImageController* shared();
    static void purge();
    void onUploadImage(int source);  // the phone's number for album or camera
    static bool isInReview();        // the last one: nobody sees it yet

private:
    void getHeadImgBack(Ref* path);
    void onHttpRequestCompleted(HttpClient*, HttpResponse* response);
    static bool parseResponseData(const std::string& text);
    static void onLoadHeadImgFail();
};

class UpdatePicCommand : public CommandBase {  // the photo that was sent is this player's
public:
    UpdatePicCommand() : CommandBase("user.update.picVer") {}
    bool handleRecieve(Dictionary* reply) override;
    void onReply(const Dictionary& params) override;
    void undo() override;
};
