using Engine;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Through this scripts change how a figure looks for a while: frozen, hit, see-through, with values that fade. It stands on the figure's
/// topmost object. Materials and textures are loaded while the game goes on. Changes can come in any order meanwhile: those that
/// concern what is not there yet wait for it.
/// </summary>
[ScriptApi]
public sealed partial class MaterialHelper : Component, ICopyHook
{
    /// <summary>The shared materials that the renderers had when they were looked for.</summary>
    [NotStored]
    public Dictionary<Renderer, Material[]> originalMaterial = [];

    /// <summary>The renderers with meshes, by the names of their objects; of several with one name the last.</summary>
    [NotStored]
    public Dictionary<string, Renderer> renderDict = [];

    /// <summary>The paths of the materials that stand, or are to stand, in the place of the original ones.</summary>
    [NotStored]
    public Dictionary<Renderer, string> replacedMaterial = [];

    /// <summary>Those of the renderer that is being changed.</summary>
    [NotStored]
    public List<Material?> tMaterials = [];

    /// <summary>The helper has come to its end; what has been loaded since is not wanted any more.</summary>
    [NotStored]
    public bool hasDestroyed;

    /// <summary>Those that have looked for renderers.</summary>
    static readonly List<MaterialHelper> all = [];

    /// <summary>The same as in <see cref="replacedMaterial"/>, but only what has come into place.</summary>
    readonly Dictionary<Renderer, string> shownReplacements = [];

    /// <summary>The materials that have been added, as the renderers have them.</summary>
    readonly HashSet<Material?> additions = [];

    /// <summary>Null before they have been looked for: scripts can change a figure before they switch it on for the first time.</summary>
    List<Renderer>? renderers;

    /// <summary>Whether a material has been added to those of its renderer, in which case it goes again.</summary>
    internal bool IsAdded(Material? material) => additions.Contains(material);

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

    // Also when the figure was never active.
    protected override void TakeApart()
    {
        base.TakeApart();
        opDict.ReleaseAll();
        all.Remove(this);
        hasDestroyed = true;
    }

    /// <summary>
    /// Looks for the renderers anew, as is due after a change of dress, and takes what they have for the original materials. Where one
    /// is replaced, that stays what it was. What has been added is none, nor are values that were changed for a while.
    /// </summary>
    public void InitOriginalMaterial()
    {
        if (HotFix.Replaces(472, this))
            return;
        if (!all.Contains(this))
            all.Add(this);
        renderers = [.. sceneObject.GetParts<Renderer>().Where(part => part is MeshRenderer or SkinnedMeshRenderer)];
        renderDict.Clear();
        foreach (Renderer renderer in renderers)
            renderDict[renderer.name] = renderer;
        foreach (Renderer former in originalMaterial.Keys.Except(renderers).ToArray())
        {
            TakeBack(former);
            originalMaterial.Remove(former);
            replacedMaterial.Remove(former);
            shownReplacements.Remove(former);
        }
        foreach (Renderer renderer in renderers)
            if (!shownReplacements.ContainsKey(renderer))
                originalMaterial[renderer] = FindOriginals(renderer);
    }

    /// <summary>The renderer of that name, or all for "".</summary>
    public List<Renderer> GetRenders(string renderName)
    {
        if (HotFix.Replaces(476, out List<Renderer> result, this, renderName))
            return result;
        if (renderers is null)
            InitOriginalMaterial();
        List<Renderer> chosen =
            string.IsNullOrEmpty(renderName) ? renderers ?? []
            : renderDict.TryGetValue(renderName, out Renderer? found) ? [found]
            : [];
        foreach (Renderer part in chosen)
            if (HasLeft(part))
            {
                chosen.FindAll(HasLeft).ForEach(TakeBack);
                return chosen.FindAll(other => !HasLeft(other));
            }
        return chosen;
    }

    /// <summary>A weapon may have been given away since, or a rider have dismounted.</summary>
    bool HasLeft(Renderer part) => part.Exists() && !part.transform.IsChildOf(transform);

    /// <summary>What has left the figure does not keep the looks of that for ever.</summary>
    void TakeBack(Renderer former)
    {
        if (!former.Exists())
            return;
        Material?[] worn = former.sharedMaterials;
        if (shownReplacements.ContainsKey(former) || worn.Any(additions.Contains))
            Restore(former);
        else
            foreach (Material? own in worn)
                BringBack(own, value => value.ChangedBy == this);
    }

    /// <summary>Other helpers may have changed the renderer for a while, as that of a horse does with its rider.</summary>
    static Material[] FindOriginals(Renderer renderer) =>
        all.Find(other => other.shownReplacements.ContainsKey(renderer))?.originalMaterial[renderer]
        ?? [.. renderer.sharedMaterials.OfType<Material>().Where(own => !all.Exists(other => other.IsAdded(own)))];

    public void SetRendererEnabled(bool enabled)
    {
        if (HotFix.Replaces(500, this, enabled))
            return;
        foreach (Renderer renderer in GetRenders(""))
            if (renderer.Exists())
                GameObjectExtend.Show(renderer, enabled);
    }

    /// <summary>Does nothing. A script that replaces it hears what happens to the materials.</summary>
    public void MaterialHelperLog(string text)
    {
        if (HotFix.Replaces(502, this, text))
            return;
    }
}
