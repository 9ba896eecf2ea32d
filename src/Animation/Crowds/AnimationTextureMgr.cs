using Engine;
using VoskPallad.Internal;

namespace VoskPallad;

/// <summary>Reads the baked animations of each prototype, once.</summary>
public sealed class AnimationTextureMgr : Singleton<AnimationTextureMgr>
{
    const string Folder = "AnimationTexture/";

    readonly Dictionary<string, InstanceAnimationInfo> m_animationInfo = [];

    /// <summary>What could not be read. It is tried again for every figure, and told once.</summary>
    readonly HashSet<string> missing = [];

    public static AnimationTextureMgr GetInstance() => Instance;

    /// <summary>What the figures of a prototype can do; null when there is no such file, or a damaged one.</summary>
    public InstanceAnimationInfo? FindAnimationInfo(string protoTypeName)
    {
        if (m_animationInfo.TryGetValue(protoTypeName, out InstanceAnimationInfo? known))
            return known;
        try
        {
            var file = new AnimationFile(Read(protoTypeName));
            AnimationInstanceMgr.Instance.ImportAnimationTexture(protoTypeName, file);
            missing.Remove(protoTypeName);
            return m_animationInfo[protoTypeName] = file.Info;
        }
        catch (InvalidDataException e)
        {
            if (missing.Add(protoTypeName))
                Debug.LogError($"[Animation Instance] the animations of \"{protoTypeName}\" cannot be read: {e.Message}");
            return null;
        }
    }

    /// <summary>Names come from scenes, which may have been downloaded: none leads out of the folder.</summary>
    static byte[] Read(string protoTypeName)
    {
        if (protoTypeName.Split('/').Any(part => part is "" or "." or "..") || protoTypeName.Contains('\\'))
            throw new InvalidDataException("this is no name of a file");
        return Resources.Load<TextAsset>(Folder + protoTypeName + ".bytes")?.bytes
            ?? throw new InvalidDataException("there is no such file");
    }
}
