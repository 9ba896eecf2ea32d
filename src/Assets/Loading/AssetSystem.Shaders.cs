using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Shaders by the names that materials and scripts use. Each lies in a bundle named like its file, whose tags say the
/// shader's name behind a key that the packer and the scripts agree on.
/// </summary>
public static partial class AssetSystem
{
    /// <summary>The bundle of each shader.</summary>
    static readonly Dictionary<string, string> shaderBundles = [];

    /// <summary>Learns from the manifest which bundle holds which shader.</summary>
    public static void WarmUpAllShader(string keyName)
    {
        if (HotFix.Replaces(643, keyName))
            return;
        if (SimulationOnEditor)
            return;
        if (!isInitialized)
            throw new InvalidOperationException("no init in ShaderWarmUp");
        foreach (var (name, bundle) in PatchManager.Instance._localPatchManifest.Bundles)
        {
            int key = Array.IndexOf(bundle.Tags, keyName);
            if (key < 0 || key + 1 == bundle.Tags.Length)
                continue;
            string shader = bundle.Tags[key + 1];
            shaderBundles[shader] = name;
            Debug.Log($"WarmUpAllShader {shader} {name}");
        }
    }

    /// <summary>Loads a shader by its name; null for one that <see cref="WarmUpAllShader"/> has not met.</summary>
    public static Shader? FindShader(string name)
    {
        if (HotFix.Replaces(645, out Shader? result, name))
            return result;
        string bundleName = shaderBundles.GetValueOrDefault(name, "");
        Debug.Log($"LoadingShaderFind {name} {bundleName}");
        if (bundleName == "")
            return null;
        if (OpenShaderBundle(bundleName, out bool isStored) is not { } bundle)
            throw new InvalidOperationException("LoadingShader FindShaderError " + name);
        var shader = bundle.LoadAsset<Shader>(Path.GetFileNameWithoutExtension(bundleName));
        // Whoever asks for it in another way gets the same one.
        if (isStored && shader is not null)
            Resources.LoadAt(AssetFormats.PathOf(shader)!, typeof(Shader));
        bundle.Unload(unloadAllLoadedObjects: false);
        return shader;
    }

    public static void WarmUpSceneShader(string name)
    {
        if (HotFix.Replaces(646, name))
            return;
    }

    /// <summary>Opens the bundle where it lies, or as a file of its own among those that come with the application.</summary>
    static AssetBundle? OpenShaderBundle(string name, out bool isStored)
    {
        EAssetLocation place = Bundles.GetAssetBundleInfo(name, out ulong offset, out string? path, out _);
        isStored = place is not (EAssetLocation.NONE or EAssetLocation.WEB);
        if (isStored)
            return AssetBundle.LoadFromFile(path!, offset);
        string hash = PatchManager.Instance._localPatchManifest.FindBundle(name)?.Hash ?? name;
        return AssetBundle.LoadFromFile(GetLocation(hash, isBuildin: true));
    }
}
