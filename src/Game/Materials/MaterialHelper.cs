using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Lets scripts temporarily change the appearance of a character, for example when it is frozen, hit or transparent. The
/// component is placed on the root object of the character. Materials and textures are loaded asynchronously. Changes can be
/// requested at any time; those that need an asset wait until it is loaded.
/// </summary>
[ScriptApi]
public sealed partial class MaterialHelper : Component, ICopyHook
{
    /// <summary>The original shared materials of each renderer.</summary>
    [NotStored]
    public Dictionary<Renderer, Material[]> originalMaterial = [];

    /// <summary>The renderers by object name. If several renderers have the same name, the last one is used.</summary>
    [NotStored]
    public Dictionary<string, Renderer> renderDict = [];

    /// <summary>
    /// The path of the material that replaces the original ones, by renderer. The material may still be loading.
    /// </summary>
    [NotStored]
    public Dictionary<Renderer, string> replacedMaterial = [];

    /// <summary>The materials of the renderer that is being changed.</summary>
    [NotStored]
    public List<Material?> tMaterials = [];

    [NotStored]
    public bool hasDestroyed;

    /// <summary>All initialized helpers.</summary>
    static readonly List<MaterialHelper> allHelpers = [];

    /// <summary>Like <see cref="replacedMaterial"/>, but contains only materials that are already visible.</summary>
    readonly Dictionary<Renderer, string> visibleReplacements = [];

    /// <summary>The materials that were added to the renderers.</summary>
    readonly HashSet<Material?> addedMaterials = [];

    /// <summary>
    /// The renderers of the character, or null before the first search. Scripts can change a character before it is first
    /// activated.
    /// </summary>
    List<Renderer>? renderers;

    /// <summary>Returns whether a material was added temporarily.</summary>
    internal bool IsAdded(Material? material) => addedMaterials.Contains(material);

    public override void OnCreate()
    {
        if (HotFix.Replaces(467, this))
            return;
        InitOriginalMaterial();
        InitCustomSpotLight();
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(468, this))
            return;
        RestoreMaterial();
    }

    // Releases the assets even if the character was never active.
    protected override void DestroyCore()
    {
        base.DestroyCore();
        opDict.ReleaseAll();
        allHelpers.Remove(this);
        hasDestroyed = true;
    }

    /// <summary>
    /// Finds the renderers and stores their current materials as the original materials. Call this method after the character's
    /// clothes have changed. Renderers whose materials are currently replaced keep their previous original materials, and added
    /// materials are ignored.
    /// </summary>
    public void InitOriginalMaterial()
    {
        if (HotFix.Replaces(472, this))
            return;
        if (!allHelpers.Contains(this))
            allHelpers.Add(this);
        renderers = [.. sceneObject.GetActiveComponents<Renderer>().Where(part => part is MeshRenderer or SkinnedMeshRenderer)];
        renderDict.Clear();
        foreach (Renderer renderer in renderers)
            renderDict[renderer.name] = renderer;
        foreach (Renderer removedRenderer in originalMaterial.Keys.Except(renderers).ToArray())
        {
            RestoreDetached(removedRenderer);
            originalMaterial.Remove(removedRenderer);
            replacedMaterial.Remove(removedRenderer);
            visibleReplacements.Remove(removedRenderer);
        }
        foreach (Renderer renderer in renderers)
            if (!visibleReplacements.ContainsKey(renderer))
                originalMaterial[renderer] = FindOriginals(renderer);
    }

    /// <summary>Returns the renderer with the given name, or all renderers for "".</summary>
    public List<Renderer> GetRenders(string renderName)
    {
        if (HotFix.Replaces(476, out List<Renderer> result, this, renderName))
            return result;
        if (renderers is null)
            InitOriginalMaterial();
        List<Renderer> matches =
            string.IsNullOrEmpty(renderName) ? renderers ?? []
            : renderDict.TryGetValue(renderName, out Renderer? match) ? [match]
            : [];
        foreach (Renderer renderer in matches)
            if (IsDetached(renderer))
            {
                matches.FindAll(IsDetached).ForEach(RestoreDetached);
                return matches.FindAll(other => !IsDetached(other));
            }
        return matches;
    }

    /// <summary>
    /// Returns whether a renderer no longer belongs to the character, for example after a weapon was dropped or a rider has
    /// dismounted.
    /// </summary>
    bool IsDetached(Renderer renderer) => renderer.Exists() && !renderer.transform.IsChildOf(transform);

    /// <summary>Restores the materials of a renderer that no longer belongs to the character.</summary>
    void RestoreDetached(Renderer renderer)
    {
        if (!renderer.Exists())
            return;
        Material?[] currentMaterials = renderer.sharedMaterials;
        if (visibleReplacements.ContainsKey(renderer) || currentMaterials.Any(addedMaterials.Contains))
            RestoreRenderer(renderer);
        else
            foreach (Material? material in currentMaterials)
                RestoreValues(material, value => value.ChangedBy == this);
    }

    /// <summary>
    /// Returns the original materials of a renderer. Another helper may have replaced them, for example the helper of a horse for
    /// its rider.
    /// </summary>
    static Material[] FindOriginals(Renderer renderer) =>
        allHelpers.Find(helper => helper.visibleReplacements.ContainsKey(renderer))?.originalMaterial[renderer]
        ??
        [
            .. renderer
                .sharedMaterials.OfType<Material>()
                .Where(material => !allHelpers.Exists(helper => helper.IsAdded(material))),
        ];

    public void SetRendererEnabled(bool enabled)
    {
        if (HotFix.Replaces(500, this, enabled))
            return;
        foreach (Renderer renderer in GetRenders(""))
            if (renderer.Exists())
                GameObjectExtend.Show(renderer, enabled);
    }

    /// <summary>Does nothing. A hot fix can replace this method to receive messages about material changes.</summary>
    public void MaterialHelperLog(string text)
    {
        if (HotFix.Replaces(502, this, text))
            return;
    }
}
