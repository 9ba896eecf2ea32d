using Engine;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// The base class for characters that wear parts of other models. The skinned meshes of the parts are attached to the character's
/// bones and remain separate renderers, which can be found by name. Textures can be painted onto all parts.
/// </summary>
public abstract partial class DressedFigure : Component, ICopyHook
{
    /// <summary>The parts that the character wears, by asset name.</summary>
    [NotStored]
    public Dictionary<string, SkinnedMeshRenderer[]> combinedMeshs = [];

    /// <summary>
    /// Removes the skinned meshes from a model and attaches them to the character. Does nothing if the character already wears
    /// parts with this asset name.
    /// </summary>
    public virtual void CombineMesh(SceneObject source, string assetName)
    {
        if (combinedMeshs.ContainsKey(assetName))
            return;
        if (source.scene is null)
            throw new ArgumentException(
                $"\"{source.name}\" is a template and must not be changed. Create a copy with Instantiate and use its parts.",
                nameof(source)
            );
        SkinnedMeshRenderer[] parts = source.GetParts<SkinnedMeshRenderer>();
        combinedMeshs[assetName] = parts;
        // The parts of a model usually share its bones.
        var own = new Dictionary<Transform, Transform>();
        foreach (SkinnedMeshRenderer part in parts)
        {
            if (!Follow(part, own))
                return;
            Hang(part);
        }
        // The animation clips may move bones that were added with the parts.
        GetComponent<Animator>()?.Rebind();
        OnCombined(source);
    }

    /// <summary>Removes and destroys the parts with the given asset name.</summary>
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

    /// <summary>Copies the references to the parts and to the painted textures when the character is copied.</summary>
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
    /// Returns the first object with the given name in depth-first order, starting with <paramref name="rootBone"/> itself. A
    /// rider is a child of its mount, whose bones have the same names, so the objects of other characters are searched last.
    /// </summary>
    protected virtual Transform? FindBoneInChildren(Transform rootBone, string boneName) =>
        Find(rootBone, boneName, alsoInOthers: false) ?? Find(rootBone, boneName, alsoInOthers: true);

    /// <summary>Called after all parts of a model were attached.</summary>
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

    /// <summary>Attaches a part to the character's bones. Returns false if a bone could neither be found nor created.</summary>
    /// <param name="own">The character's bones that are already known, by the bones of the model.</param>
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

    /// <summary>Creates a bone that the character does not have, together with its missing parents.</summary>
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

    /// <summary>Places a part next to the other parts of the character.</summary>
    void Hang(SkinnedMeshRenderer part)
    {
        SkinnedMeshRenderer? first = sceneObject.GetParts<SkinnedMeshRenderer>().MinBy(worn => IsInOther(worn.transform));
        Transform parent = first is null || first.transform == transform ? transform : first.transform.parent!;
        part.transform.SetParent(parent);
        // The bones determine the position and size of the mesh. The renderer's transform only determines whether the mesh is
        // mirrored, which must be the same as for the character.
        part.transform.localScale = Vector3.one;
        part.sceneObject.SetLayerRecursively(parent.sceneObject.layer, "");
        part.probeAnchor = first?.probeAnchor;
    }
}
