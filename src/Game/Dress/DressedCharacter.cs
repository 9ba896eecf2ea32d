using Engine;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// The base class for characters that wear parts of other models. The skinned meshes of the parts are attached to the character's
/// bones and remain separate renderers, which can be found by name. Textures can be painted onto all parts.
/// </summary>
public abstract partial class DressedCharacter : Component, ICopyHook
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
        SkinnedMeshRenderer[] parts = source.GetActiveComponents<SkinnedMeshRenderer>();
        combinedMeshs[assetName] = parts;
        // The parts of a model usually share its bones.
        var boneMap = new Dictionary<Transform, Transform>();
        foreach (SkinnedMeshRenderer part in parts)
        {
            if (!AttachToBones(part, boneMap))
                return;
            PlacePart(part);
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
            RestorePartTextures(part);
            End(part.sceneObject);
        }
    }

    /// <summary>Copies the references to the parts and to the painted textures when the character is copied.</summary>
    void ICopyHook.OnCopied(Component original, CopyMap copies)
    {
        var source = (DressedCharacter)original;
        foreach (var (name, parts) in source.combinedMeshs)
            combinedMeshs[name] = Array.ConvertAll(parts, part => (SkinnedMeshRenderer)copies.GetCopy(part)!);
        (blendRTs, oriTextures) = (new(source.blendRTs), new(source.oriTextures));
        sharedTextures.UnionWith(blendRTs.Values);
        source.sharedTextures.UnionWith(blendRTs.Values);
    }

    /// <summary>
    /// Returns the first object with the given name in depth-first order, starting with <paramref name="rootBone"/> itself. A
    /// rider is a child of its mount, whose bones have the same names, so the objects of other characters are searched last.
    /// </summary>
    protected virtual Transform? FindBoneInChildren(Transform rootBone, string boneName) =>
        Find(rootBone, boneName, includeOthers: false) ?? Find(rootBone, boneName, includeOthers: true);

    /// <summary>Called after all parts of a model were attached.</summary>
    protected virtual void OnCombined(SceneObject source) { }

    protected virtual void End(SceneObject part) => Destroy(part);

    static Transform? Find(Transform current, string name, bool includeOthers)
    {
        if (current.name == name && current.Exists())
            return current;
        for (int i = 0; i < current.childCount; i++)
            if (
                (includeOthers || !IsCharacter(current.GetChild(i)))
                && Find(current.GetChild(i), name, includeOthers) is { } match
            )
                return match;
        return null;
    }

    static bool IsCharacter(Transform candidate) => candidate.GetComponent<Animator>() is not null;

    bool BelongsToOtherCharacter(Transform current)
    {
        while (current != transform && !IsCharacter(current))
            current = current.parent!;
        return current != transform;
    }

    /// <summary>Attaches a part to the character's bones. Returns false if a bone could neither be found nor created.</summary>
    /// <param name="boneMap">The character's bones that are already known, by the bones of the model.</param>
    bool AttachToBones(SkinnedMeshRenderer part, Dictionary<Transform, Transform> boneMap)
    {
        Transform?[] bones = part.bones;
        string? root = part.rootBone?.name;
        for (int i = 0; i < bones.Length; i++)
        {
            if (bones[i] is not { } bone || !bone.Exists())
                continue;
            if (!boneMap.TryGetValue(bone, out Transform? characterBone))
            {
                characterBone = FindBoneInChildren(transform, bone.name) ?? CreateMissingBone(bone);
                if (characterBone is null)
                    return false;
                boneMap.Add(bone, characterBone);
            }
            bones[i] = characterBone;
            if (characterBone.name == root)
                part.rootBone = characterBone;
        }
        part.bones = bones;
        return true;
    }

    /// <summary>Creates a bone that the character does not have, together with its missing parents.</summary>
    Transform? CreateMissingBone(Transform bone)
    {
        Debug.Log("Rebuild Bone " + bone.name, this);
        var missingBones = new Stack<Transform>();
        Transform? parent = null;
        for (Transform current = bone; parent is null; current = current.parent)
        {
            missingBones.Push(current);
            if (current.parent is null)
            {
                Debug.LogError("Could not find or rebuild bone: " + current.name, this);
                return null;
            }
            parent = FindBoneInChildren(transform, current.parent.name);
        }
        foreach (Transform source in missingBones)
            parent = parent.Find(source.name) ?? CopyBone(source, parent);
        return parent;
    }

    static Transform CopyBone(Transform bone, Transform parent)
    {
        Transform copy = new SceneObject(bone.name).transform;
        copy.SetParent(parent, worldPositionStays: false);
        copy.localPosition = bone.localPosition;
        copy.localRotation = bone.localRotation;
        copy.localScale = bone.localScale;
        return copy;
    }

    /// <summary>Makes a part a sibling of the character's other parts, on the same layer.</summary>
    void PlacePart(SkinnedMeshRenderer part)
    {
        SkinnedMeshRenderer? firstPart = sceneObject
            .GetActiveComponents<SkinnedMeshRenderer>()
            .MinBy(renderer => BelongsToOtherCharacter(renderer.transform));
        Transform parent = firstPart is null || firstPart.transform == transform ? transform : firstPart.transform.parent!;
        part.transform.SetParent(parent);
        // The bones determine the position and size of the mesh. The renderer's transform only determines whether the mesh is
        // mirrored, which must be the same as for the character.
        part.transform.localScale = Vector3.one;
        part.sceneObject.SetLayerRecursively(parent.sceneObject.layer, "");
        part.probeAnchor = firstPart?.probeAnchor;
    }
}
