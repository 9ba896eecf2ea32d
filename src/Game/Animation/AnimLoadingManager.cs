using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Limits how many animation clips start to load in each frame.</summary>
[ScriptApi]
public static class AnimLoadingManager
{
    /// <summary>The components that need a clip, by the path of the clip.</summary>
    static readonly OrderedDictionary<string, List<Component>> loadingAnimDict = [];

    /// <summary>Gets or sets the maximum number of clips that start to load in a frame.</summary>
    public static int LOAD_ANIM_FRAME_LIMIT { get; set; } = 6;

    public static void OnUpdate()
    {
        if (HotFix.Replaces(878))
            return;
        UpdateLoadingAnim();
    }

    public static void AddLoadingAnim(string animPath, Component component)
    {
        if (HotFix.Replaces(879, animPath, component))
            return;
        if (!loadingAnimDict.TryGetValue(animPath, out var components))
            loadingAnimDict.Add(animPath, components = []);
        if (!components.Contains(component))
            components.Add(component);
    }

    public static void UpdateLoadingAnim()
    {
        if (HotFix.Replaces(880))
            return;
        if (loadingAnimDict.Count == 0)
            return;
        // Components may request more clips during the loop. These requests wait for the next frame.
        var batch = loadingAnimDict.Take(LOAD_ANIM_FRAME_LIMIT).ToArray();
        foreach (var (path, _) in batch)
            loadingAnimDict.Remove(path);
        foreach (var (path, components) in batch)
        foreach (Component component in components)
            if (component.Exists())
                (component as ClipLoadingDriver)?.CustomAnimOverride(path);
        if (loadingAnimDict.Count > 0)
            XLog.Info($"[LoadingAnim] Remain Anim :{loadingAnimDict.Count}");
    }

    /// <summary>Discards all pending requests.</summary>
    public static void OnDestroy()
    {
        if (HotFix.Replaces(881))
            return;
        loadingAnimDict.Clear();
    }
}
