using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.BulletinBoard))]

namespace Sdk.Desktop;

/// <summary>
/// Bulletins out of a file: "bulletins.json" in the data folder, or the one that comes with the client. It is a list of
/// <see cref="QMBulletinItem"/> with what each needs.
/// </summary>
sealed class BulletinBoard : PlatformService
{
    const string FileName = "bulletins.json";

    [Answers("requestBulletins")]
    JsonObject Fetch(JsonObject param)
    {
        JsonNode data = param["data"]!;
        int scene = DataUtils.GetInt(data, "scene");
        string language = DataUtils.GetString(data, "language") is { Length: > 0 } asked ? asked : Platform.Profile.Data.language;
        DateTime now = DateTime.UtcNow;
        JsonNode[] items =
        [
            .. Read()
                .OfType<QMBulletinItem>()
                .Where(item => item.scene == scene)
                .Where(item => language == "" || string.IsNullOrEmpty(item.language) || Covers(item.language, language))
                .Where(item =>
                    DataUtils.Time(item.startTime) <= now && (item.expireTime == 0 || DataUtils.Time(item.expireTime) > now)
                )
                .OrderByDescending(item => item.priority)
                .Select(item => JsonNode.Parse(JsonUtility.ToJson(item))!),
        ];
        return new()
        {
            ["bulletin"] = new JsonObject
            {
                ["bulletinItems"] = new JsonArray(items),
                ["totalPage"] = 1,
                ["currentPage"] = 1,
                ["pageSize"] = items.Length,
                ["filters"] = new JsonObject(),
            },
        };
    }

    /// <summary>What is written in "zh" is for players of "zh-CN", too, which some systems call "zh_CN".</summary>
    static bool Covers(string written, string language) =>
        $"{language}-".Replace('_', '-').StartsWith($"{written}-".Replace('_', '-'), StringComparison.OrdinalIgnoreCase);

    static List<QMBulletinItem?> Read()
    {
        string own = Path.Combine(Application.persistentDataPath, FileName);
        string? text = File.Exists(own) ? File.ReadAllText(own) : Resources.LoadText(FileName);
        try
        {
            return text is null ? [] : JsonSerializer.Deserialize<List<QMBulletinItem?>>(text, HandwrittenValues.Options) ?? [];
        }
        catch (JsonException fault)
        {
            throw new Refusal(ErrorCode.BulletinServerError, $"The bulletins cannot be read: {fault.Message}");
        }
    }
}
