using Engine;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// A figure that wears parts of other models: their skinned meshes follow its own bones, and stay renderers that are found by their
/// names. More can be painted onto the textures of whatever it wears.
/// </summary>
public abstract partial class DressedFigure : Component, ICopyHook
{
    /// <summary>What the figure wears, by the names under which it was put on.</summary>
    [NotStored]
    public Dictionary<string, SkinnedMeshRenderer[]> combinedMeshs = [];

    /// <summary>
    /// Takes the skinned meshes out of a model and puts them on. Nothing happens when the figure wears something of that name.
    /// </summary>
    public virtual void CombineMesh(SceneObject source, string assetName)
    {
        if (combinedMeshs.ContainsKey(assetName))
            return;
        if (source.scene is null)
            throw new ArgumentException(
                $"\"{source.name}\" is a template, which keeps what it has: put on a copy of it",
                nameof(source)
            );
        SkinnedMeshRenderer[] parts = source.GetParts<SkinnedMeshRenderer>();
        combinedMeshs[assetName] = parts;
        // The parts of a model mostly share its bones.
        var own = new Dictionary<Transform, Transform>();
        foreach (SkinnedMeshRenderer part in parts)
        {
            if (!Follow(part, own))
                return;
            Hang(part);
        }
        // Its clips may move bones that have come with the parts.
        GetComponent<Animator>()?.Rebind();
        OnCombined(source);
    }

    /// <summary>Takes off what was put on under that name, and ends it.</summary>
    public virtual void RemoveMesh(string assetName)
    {
        if (!combinedMeshs.Remove(assetName, out SkinnedMeshRenderer[]? parts))
        {
            Debug.LogError("Could not find combined mesh: " + assetName, this);
            return;
        }
        foreach (SkinnedMeshRenderer part in parts)
        {
            if (!part.Exists())
                continue;
            ForgetTextures(part);
            End(part.sceneObject);
        }
    }

    /// <summary>A copy of the figure wears the same, and shows what has been painted there.</summary>
    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies)
    {
        var source = (DressedFigure)original;
        foreach (var (name, parts) in source.combinedMeshs)
            combinedMeshs[name] = Array.ConvertAll(parts, part => (SkinnedMeshRenderer)copies.Of(part)!);
        (blendRTs, oriTextures) = (new(source.blendRTs), new(source.oriTextures));
        copied.UnionWith(blendRTs.Values);
        source.copied.UnionWith(blendRTs.Values);
    }

    /// <summary>
    /// The first object of that name at or below another one, each with all below it before the next. A rider has bones of the same names as
    /// who carries him: those of other figures come last.
    /// </summary>
    protected virtual Transform? FindBoneInChildren(Transform rootBone, string boneName) =>
        Find(rootBone, boneName, alsoInOthers: false) ?? Find(rootBone, boneName, alsoInOthers: true);

    /// <summary>All of a model has been put on.</summary>
    protected virtual void OnCombined(SceneObject source) { }

    protected virtual void End(SceneObject part) => Destroy(part);

    static Transform? Find(Transform at, string name, bool alsoInOthers)
    {
        if (at.name == name && at.Exists())
            return at;
        for (int i = 0; i < at.childCount; i++)
            if ((alsoInOthers || !IsFigure(at.GetChild(i))) && Find(at.GetChild(i), name, alsoInOthers) is { } found)
                return found;
        return null;
    }

    static bool IsFigure(Transform at) => at.GetComponent<Animator>() is not null;

    bool IsInOther(Transform at)
    {
        while (at != transform && !IsFigure(at))
            at = at.parent!;
        return at != transform;
    }

    /// <summary>Binds a part to the figure's bones. False when it has one that belongs nowhere.</summary>
    /// <param name="own">The figure's bones by those of the model, as far as they are known.</param>
    bool Follow(SkinnedMeshRenderer part, Dictionary<Transform, Transform> own)
    {
        Transform?[] bones = part.bones;
        string? root = part.rootBone?.name;
        for (int i = 0; i < bones.Length; i++)
        {
            if (bones[i] is not { } bone || !bone.Exists())
                continue;
            if (!own.TryGetValue(bone, out Transform? found))
            {
                found = FindBoneInChildren(transform, bone.name) ?? Rebuild(bone);
                if (found is null)
                    return false;
                own.Add(bone, found);
            }
            bones[i] = found;
            if (found.name == root)
                part.rootBone = found;
        }
        part.bones = bones;
        return true;
    }

    /// <summary>Makes a bone that the figure lacks, with those between it and the next one that the figure has.</summary>
    Transform? Rebuild(Transform bone)
    {
        Debug.Log("Rebuild Bone " + bone.name, this);
        var missing = new Stack<Transform>();
        Transform? at = null;
        for (Transform next = bone; at is null; next = next.parent)
        {
            missing.Push(next);
            if (next.parent is null)
            {
                Debug.LogError("Could not find or rebuild bone: " + next.name, this);
                return null;
            }
            at = FindBoneInChildren(transform, next.parent.name);
        }
        foreach (Transform model in missing)
            at = at.Find(model.name) ?? Copy(model, at);
        return at;
    }

    static Transform Copy(Transform bone, Transform parent)
    {
        Transform copy = new SceneObject(bone.name).transform;
        copy.SetParent(parent, worldPositionStays: false);
        copy.localPosition = bone.localPosition;
        copy.localRotation = bone.localRotation;
        copy.localScale = bone.localScale;
        return copy;
    }

    /// <summary>Puts a part beside the others of the figure.</summary>
    void Hang(SkinnedMeshRenderer part)
    {
        SkinnedMeshRenderer? first = sceneObject.GetParts<SkinnedMeshRenderer>().MinBy(worn => IsInOther(worn.transform));
        Transform parent = first is null || first.transform == transform ? transform : first.transform.parent!;
        part.transform.SetParent(parent);
        // It is its bones that place and size the mesh. But only the renderer can say that they mirror it.
        part.transform.localScale = Vector3.one;
        part.sceneObject.SetLayerRecursively(parent.sceneObject.layer, "");
        part.probeAnchor = first?.probeAnchor;
    }
}
