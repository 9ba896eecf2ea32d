namespace Engine;

/// <summary>A set of bones to which an animation layer can be limited.</summary>
[ScriptApi]
public sealed class BoneMask : SettingsAsset
{
    /// <summary>The paths of bones below the animator. All descendants of each bone are included.</summary>
    public string[] bones = [];

    public bool Contains(string path)
    {
        foreach (string bone in bones)
            if (
                path.StartsWith(bone, StringComparison.Ordinal)
                && (path.Length == bone.Length || path[bone.Length] == '/' || bone == "")
            )
                return true;
        return false;
    }
}
