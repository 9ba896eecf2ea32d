/*
 * Follows upgrade information from a platform response to the caller and back to the platform. A
 * test calls UpgradeService, FakePlatform keeps the request in Sent, and Respond answers through
 * the bridge with the callback ID of the last request. Respond must therefore come before another
 * request is sent.
 */
using System.Text.Json.Nodes;
using QSDK;
using SdkTests.Bridge;
using UNBridgeLib;

namespace SdkTests.Services;

public sealed class UpgradeTests : SdkTest
{
    /// <summary>
    /// The response has no APK information, checksum or download address, which must arrive as
    /// null. The file length doesn't fit into 32 bits.
    /// </summary>
    const string UpgradeResponse = """
        {
            "needUpgrade": true,
            "upgradeInfoWrapper": {
                "upgradeType": 2,
                "customRule": "night",
                "patchInfoWrapper": {
                    "patchType": 3,
                    "newApkVersionCode": 12,
                    "fileInfoWrapper": { "md5": "ab", "backupDownloadUrl": ["b", "c"], "fileLength": 5000000000 }
                }
            }
        }
        """;

    readonly FakePlatform platform = new();
    readonly UpgradeService service;

    public UpgradeTests()
    {
        DesktopUtils.Platform = platform;
        service = new();
    }

    [Fact]
    public void UpgradeInfoIsReturnedUnchanged()
    {
        OwnRuleUpgradeInfo? info = null;
        service.QueryUpgradeInfoForOwnRule((_, upgradeInfo) => info = upgradeInfo);
        Respond(JsonNode.Parse(UpgradeResponse)!);
        Assert.Equal((true, "night", null), (info!.NeedUpgrade, info.CustomRule, info.OwnRuleApkInfo));

        service.StartUpgradeForOwnRule(info, null);
        // The parameters are a string that contains JSON, so they are parsed a second time.
        JsonNode sent = JsonNode.Parse((string)platform.Sent[^1]["param"]!)!["upgradeInfoWrapper"]!;
        // Indexing gives null both for a missing key and for a null value, so the key itself is
        // checked: the absent information must be sent as an explicit null.
        Assert.True(sent.AsObject().ContainsKey("OwnRuleApkInfo"));
        Assert.Equal(
            """{"Md5":"ab","Crc32":null,"DownloadUrl":null,"BackupDownloadUrl":["b","c"],"FileLength":5000000000}""",
            sent["OwnRulePatchInfo"]!["OwnRuleFileInfo"]!.ToJsonString()
        );
        Assert.Equal(
            (3, 12),
            ((int)sent["OwnRulePatchInfo"]!["OwnRulePatchType"]!, (int)sent["OwnRulePatchInfo"]!["NewApkVersionCode"]!)
        );
    }

    [Fact]
    public void UpgradeErrorReachesCaller()
    {
        Result? result = null;
        service.CheckForceUpgrade((ret, _) => result = ret);
        Assert.Equal("""{"withUI":true}""", (string)platform.Sent[^1]["param"]!);
        // The response has no data, so the caller must get the code and the message from the
        // response itself.
        Respond(null, code: 7);
        Assert.Equal((7, "broken"), (result!.Error, result.Message));
        TakeProblem();
    }

    /// <summary>Responds to the last request.</summary>
    void Respond(JsonNode? data, int code = 0) =>
        UNBridge.HandleMsgFromNative(
            new JsonObject
            {
                ["source"] = 1,
                ["type"] = 0,
                ["callback_id"] = platform.Sent[^1]["callback_id"]!.DeepClone(),
                ["code"] = code,
                ["failMsg"] = "broken",
                ["data"] = data,
            }.ToJsonString()
        );
}
