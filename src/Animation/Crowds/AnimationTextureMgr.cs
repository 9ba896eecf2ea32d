using Engine;
using VoskPallad.Internal;

namespace VoskPallad;

/// <summary>Loads the baked animations of each prototype once.</summary>
public sealed class AnimationTextureMgr : Singleton<AnimationTextureMgr>
{
    const string Folder = "AnimationTexture/";

    readonly Dictionary<string, InstanceAnimationInfo> animationInfo = [];

    /// <summary>
    /// The names of files that could not be loaded. Loading is tried again for each character, but the error is only logged once.
    /// </summary>
    readonly HashSet<string> reportedFiles = [];

    public static AnimationTextureMgr GetInstance() => Instance;

    /// <summary>Returns the animations of a prototype, or null if its file does not exist or is damaged.</summary>
    public InstanceAnimationInfo? FindAnimationInfo(string protoTypeName)
    {
        if (animationInfo.TryGetValue(protoTypeName, out InstanceAnimationInfo? info))
            return info;
        try
        {
            var file = new AnimationFile(Read(protoTypeName));
            AnimationInstanceMgr.Instance.ImportAnimationTexture(protoTypeName, file);
            reportedFiles.Remove(protoTypeName);
            return animationInfo[protoTypeName] = file.Info;
        }
        catch (InvalidDataException e)
        {
            if (reportedFiles.Add(protoTypeName))
                Debug.LogError($"[Animation Instance] the animations of \"{protoTypeName}\" cannot be read: {e.Message}");
            return null;
        }
    }

    /// <summary>
    /// Reads the file of a prototype. The name may come from a downloaded scene, so names that lead out of the folder are
    /// rejected.
    /// </summary>
    static byte[] Read(string protoTypeName)
    {
        if (protoTypeName.Split('/').Any(part => part is "" or "." or "..") || protoTypeName.Contains('\\'))
            throw new InvalidDataException("the file name is not valid");
        return Resources.Load<TextAsset>(Folder + protoTypeName + ".bytes")?.bytes
            ?? throw new InvalidDataException("the file does not exist");
    }
}
