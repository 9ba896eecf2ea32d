using System.Text.Json;
using System.Text.Json.Nodes;
using Engine;
using QMSDK;
using QSDK;
using UNBridgeLib;

[assembly: Feature(typeof(Sdk.Desktop.BulletinBoard))]

namespace Sdk.Desktop;

/// <summary>
/// Provides bulletins from the file "bulletins.json" in the data directory. If it does not exist, the file in the client's
/// content is used. The file contains an array of <see cref="QMBulletinItem"/> objects; unused fields can be omitted.
/// </summary>
sealed class BulletinBoard : PlatformService
{
    const string FileName = "bulletins.json";

    [Answers("requestBulletins")]
    JsonObject Fetch(JsonObject param)
    {
        JsonNode data = param["data"]!;
        int scene = DataUtils.GetInt(data, "scene");
        string language = DataUtils.GetString(data, "language") is { Length: > 0 } requestedLanguage
            ? requestedLanguage
            : Platform.Profile.Data.language;
        DateTime now = DateTime.UtcNow;
        JsonNode[] items =
        [
            .. ReadBulletins()
                .OfType<QMBulletinItem>()
                .Where(item => item.scene == scene)
                .Where(item => language == "" || string.IsNullOrEmpty(item.language) || IncludesLanguage(item.language, language))
                .Where(item =>
                    DataUtils.ToDateTime(item.startTime) <= now
                    && (item.expireTime == 0 || DataUtils.ToDateTime(item.expireTime) > now)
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

    /// <summary>
    /// Returns whether a bulletin is for players with a language. "zh" includes "zh-CN", which some systems write as "zh_CN".
    /// </summary>
    static bool IncludesLanguage(string bulletinLanguage, string language) =>
        $"{language}-".Replace('_', '-').StartsWith($"{bulletinLanguage}-".Replace('_', '-'), StringComparison.OrdinalIgnoreCase);

    static List<QMBulletinItem?> ReadBulletins()
    {
        string customPath = Path.Combine(Application.persistentDataPath, FileName);
        string? json = File.Exists(customPath) ? File.ReadAllText(customPath) : Resources.LoadText(FileName);
        try
        {
            return json is null ? [] : JsonSerializer.Deserialize<List<QMBulletinItem?>>(json, LenientJson.Options) ?? [];
        }
        catch (JsonException exception)
        {
            throw new RequestException(ErrorCode.BulletinServerError, $"Cannot read the bulletins: {exception.Message}");
        }
    }
}
