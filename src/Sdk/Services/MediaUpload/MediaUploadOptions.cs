using System.Globalization;
using System.Text.Json.Nodes;

namespace QSDK;

public enum MediaUploadSource
{
    Album = 1,
    Camera,
}

public enum MediaUploadSecurityPolicy
{
    Strict,
    Lenient,
}

/// <summary>The aspect ratio to which an image is cropped. <see cref="Free"/> leaves the image unchanged.</summary>
public readonly record struct MediaUploadAspectRatio
{
    public ushort Height { get; private init; }
    public ushort Width { get; private init; }

    public static MediaUploadAspectRatio Free => default;

    public static MediaUploadAspectRatio Fixed(ushort width, ushort height) => new() { Width = width, Height = height };

    internal bool IsFixed => Width != 0 && Height != 0;

    internal JsonObject? ToJson() =>
        IsFixed
            ? new()
            {
                ["aspect_x"] = Width.ToString(CultureInfo.InvariantCulture),
                ["aspect_y"] = Height.ToString(CultureInfo.InvariantCulture),
            }
            : null;
}

/// <summary>The game server and the role to which an image belongs.</summary>
public record struct MediaUploadServer(uint AppID, string ServerID, string RoleID);

/// <summary>Specifies whether an image is reviewed before other players see it.</summary>
public readonly record struct MediaUploadReviewConfig
{
    public bool RequiresReview { get; private init; }
    public MediaUploadSecurityPolicy? SecurityPolicy { get; private init; }
    public MediaUploadServer? Server { get; private init; }

    public static MediaUploadReviewConfig Required(MediaUploadSecurityPolicy securityPolicy) =>
        new() { RequiresReview = true, SecurityPolicy = securityPolicy };

    public static MediaUploadReviewConfig NotRequired(MediaUploadServer server) => new() { Server = server };

    internal static string GetPolicyName(MediaUploadSecurityPolicy policy) =>
        policy == MediaUploadSecurityPolicy.Lenient ? "soft" : "strong";

    /// <summary>
    /// Adds the settings to the parameters of a request. Throws an exception if the instance was not created by
    /// <see cref="Required"/> or <see cref="NotRequired"/>.
    /// </summary>
    internal JsonObject AddTo(JsonObject param)
    {
        param["need_review"] = RequiresReview;
        if (RequiresReview)
        {
            param["security_policy"] = GetPolicyName(SecurityPolicy!.Value);
            return param;
        }
        MediaUploadServer server = Server ?? throw new ArgumentException("An image without review must specify its server.");
        param["server_id"] = server.ServerID;
        param["role_id"] = server.RoleID;
        return param;
    }
}
