using Ambrix;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>Spreads over several frames how the clips are loaded that characters wait for.</summary>
[ScriptApi]
public static class AnimLoadingManager
{
    /// <summary>By the path of a clip, those who wait for it.</summary>
    static readonly OrderedDictionary<string, List<Component>> loadingAnimDict = [];

    /// <summary>How many clips have their turn in a frame.</summary>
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
        if (!loadingAnimDict.TryGetValue(animPath, out var waiting))
            loadingAnimDict.Add(animPath, waiting = []);
        if (!waiting.Contains(component))
            waiting.Add(component);
    }

    public static void UpdateLoadingAnim()
    {
        if (HotFix.Replaces(880))
            return;
        if (loadingAnimDict.Count == 0)
            return;
        // Whoever is served may ask for more, which has to wait for the next frame.
        var served = loadingAnimDict.Take(LOAD_ANIM_FRAME_LIMIT).ToArray();
        foreach (var (path, _) in served)
            loadingAnimDict.Remove(path);
        foreach (var (path, waiting) in served)
        foreach (Component component in waiting)
            if (component.Exists())
                (component as ClipLoadingDriver)?.CustomAnimOverride(path);
        if (loadingAnimDict.Count > 0)
            XLog.Info($"[LoadingAnim] Remain Anim :{loadingAnimDict.Count}");
    }

    /// <summary>Forgets what is still to be loaded.</summary>
    public static void OnDestroy()
    {
        if (HotFix.Replaces(881))
            return;
        loadingAnimDict.Clear();
    }
}
