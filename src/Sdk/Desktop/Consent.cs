using System.Text.Json.Nodes;
using Engine;
using QSDK;

[assembly: Feature(typeof(Sdk.Desktop.Consent))]

namespace Sdk.Desktop;

/// <summary>
/// Stores the player's consent to cookies and whether the player has passed the age gate. Real names and friends are not
/// supported on a desktop: names count as verified, and friends are never available.
/// </summary>
sealed class Consent : PlatformService
{
    [Answers("queryCookieSwitchStatusInterface", "complianceQueryCookieSwitchStatusInterface")]
    JsonObject GetCookieConsent() => new() { ["status"] = Platform.Profile.Data.usesCookies };

    [Answers("modifyCookieSwitchStatusInterface", "complianceModifyCookieSwitchStatusInterface")]
    Task<JsonObject> SetCookieConsent(JsonObject param) => ChangeProfileAsync(data => data.usesCookies = GetStatus(param));

    [Answers("queryAgeGateStatusInterface")]
    JsonNode HasPassedAgeGate() => Platform.Profile.Data.passedAgeGate;

    [Answers("modifyAgeGateStatusInterface")]
    void SetAgeGate(JsonObject param) => ChangeProfile(data => data.passedAgeGate = GetStatus(param));

    [Answers("judgeAgeGateInterface", "complianceJudgeAgeGateInterface")]
    JsonObject GetAgeGateInfo() =>
        new()
        {
            ["currentTimestamp"] = DateTimeOffset.UtcNow.ToUnixTimeMilliseconds(),
            ["windowType"] = (int)AgeGateWindowType.CheckedPassAgeGate,
            ["limitAge"] = 0,
            ["isInCoolingPeriod"] = false,
        };

    [Answers("ageGateInterface", Event = "ageGateResult")]
    async Task<JsonObject> PassAgeGate()
    {
        JsonObject answer = await ChangeProfileAsync(data => data.passedAgeGate = true);
        answer["result"] = true;
        return answer;
    }

    [Answers("requestIsVerified")]
    JsonObject IsVerified() => new() { ["isVerified"] = true };

    [Answers("requestRealNameAuth", Event = "requestRealNameResult")]
    JsonObject VerifyRealName() => Ok;

    [Answers("hasOpenFriendChainPermission")]
    JsonObject HasFriendsPermission() => new() { ["havePermission"] = false };

    [Answers("showFriendChain")]
    JsonObject GetFriends() => new() { ["jsonObj"] = new JsonObject() };

    [Answers("setupFacebookAutoEnabled")]
    void Ignore() { }

    static bool GetStatus(JsonObject param) => param["status"]!.GetValue<bool>();
}
