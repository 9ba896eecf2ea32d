using Engine;

namespace VoskPallad;

// The meshes and materials with which crowds are drawn.
public sealed partial class AnimationInstanceMgr
{
    readonly Dictionary<CacheKey, VertexCache> vertexCachePool = [];

    public Dictionary<CacheKey, VertexCache> GetVertexCachePool() => vertexCachePool;

    public VertexCache? FindVertexCache(CacheKey key) => vertexCachePool.GetValueOrDefault(key);

    /// <summary>
    /// Assigns the cached meshes and materials to the renderers of a character, and creates those that are missing.
    /// </summary>
    /// <param name="bones">The bones of all renderers of the character. Empty for an object without bones.</param>
    public void AddMeshVertex(
        string prototypeName,
        LodInfo lodInfo,
        Transform?[] bones,
        Matrix4x4[] bindPose,
        int bonePerVertex,
        AttachmentPlace? attached = null
    )
    {
        int skinned = lodInfo.skinnedMeshRenderer.Length;
        for (int i = 0; i < lodInfo.vextexCacheList.Length; i++)
        {
            Renderer? renderer =
                i < skinned ? lodInfo.skinnedMeshRenderer[i] : lodInfo.meshFilter[i - skinned].GetComponent<MeshRenderer>();
            Mesh? mesh = i < skinned ? lodInfo.skinnedMeshRenderer[i].sharedMesh : lodInfo.meshFilter[i - skinned].sharedMesh;
            if (!renderer.Exists() || !mesh.Exists())
                continue;
            if (!mesh.isReadable)
            {
                Debug.LogError(
                    $"[Animation Instance] the vertices of {mesh} cannot be read because they are only on the GPU",
                    renderer
                );
                continue;
            }
            // A skinned mesh follows all bones, any other mesh only one.
            var (bone, place) = i < skinned ? default : PlaceOf(renderer.transform);
            CacheKey key = new(mesh, prototypeName, attached?.Parent.protoTypeName ?? "", bone, place);
            if (!vertexCachePool.TryGetValue(key, out VertexCache? cache))
            {
                FreeUnloaded();
                vertexCachePool[key] = cache = Make(key, renderer, bonePerVertex);
            }
            MaterialSet materials = new(renderer.sharedMaterials);
            if (!cache.instanceBlockList.TryGetValue(materials, out MaterialBlock? block))
                cache.instanceBlockList[materials] = block = new(materials, renderer.shadowCastingMode != ShadowCastingMode.Off);
            (lodInfo.vextexCacheList[i], lodInfo.materialBlockList[i]) = (cache, block);
        }

        VertexCache Make(CacheKey key, Renderer renderer, int bonePerVertex)
        {
            int poses = FindTexture_internal(attached?.Parent.protoTypeName ?? prototypeName);
            Mesh? coarser = key.Mesh.coarser;
            var cache = new VertexCache(key, poses)
            {
                bindPose = bindPose,
                // Fewer bones per vertex are sufficient at a distance.
                Coarser =
                    coarser.Exists() && coarser.isReadable
                        ? Make(key with { Mesh = coarser }, renderer, Math.Max(bonePerVertex / 2, 1))
                        : null,
            };
            if (renderer is SkinnedMeshRenderer skin)
                cache.Follow(key.Mesh.boneWeights, Remap(skin, bones), bonePerVertex);
            else
                cache.Attach(key.Bone, key.Place);
            cache.WriteBones();
            return cache;
        }

        // Returns the index of the bone to which the object is attached, and its transform in the bind pose of the character.
        (int Bone, Matrix4x4 Place) PlaceOf(Transform thing)
        {
            if (attached is { } place)
            {
                Matrix4x4 hand = PlaceOfBone(place.BindPose) * Matrix4x4.Scale(lodInfo.root.localScale);
                return (place.Bone, hand * LocalPlace(thing, lodInfo.root));
            }
            for (Transform? above = thing.parent; above is not null; above = above.parent)
                if (Array.IndexOf(bones, above) is >= 0 and var bone)
                    return (bone, PlaceOfBone(bindPose[bone]) * LocalPlace(thing, above));
            return (0, LocalPlace(thing, lodInfo.root));
        }
    }

    /// <summary>
    /// Removes the cached data of meshes that were unloaded with their scene and are no longer displayed. The next scene loads
    /// them as new objects.
    /// </summary>
    void FreeUnloaded()
    {
        foreach (var (key, cache) in vertexCachePool)
        {
            if (
                key.Mesh.Exists()
                || aniInstanceList.Exists(figure => figure.Exists() && figure.lodInfo!.vextexCacheList.Contains(cache))
            )
                continue;
            vertexCachePool.Remove(key);
            cache.Free();
        }
    }

    /// <summary>Returns the index of a prototype's poses in the list, or -1 if there are none.</summary>
    public int FindTexture_internal(string name) => animationTextureList.FindIndex(texture => texture.name == name);

    public AnimationTexture? FindTexture(string name) => FindTexture(FindTexture_internal(name));

    public AnimationTexture? FindTexture(int index) =>
        (uint)index < (uint)animationTextureList.Count ? animationTextureList[index] : null;

    /// <summary>Uploads the poses of a file to the GPU, unless the prototype already has poses.</summary>
    internal bool ImportAnimationTexture(string prototypeName, AnimationFile file)
    {
        if (FindTexture_internal(prototypeName) >= 0)
            return true;
        BlendedPoses[] blended = blendsPoses
            ? Array.ConvertAll(file.Textures, texels => new BlendedPoses(texels, file.BlockWidth, file.BlockHeight))
            : [];
        animationTextureList.Add(
            new()
            {
                name = prototypeName,
                blockWidth = file.BlockWidth,
                blockHeight = file.BlockHeight,
                boneTexture = blendsPoses
                    ? Array.ConvertAll(blended, static poses => poses.texture)
                    : Array.ConvertAll(file.Textures, MakeTexture),
                texels = file.Textures,
                blended = blended,
            }
        );
        return true;
    }

    /// <summary>Sets the pose textures of all materials again.</summary>
    public void RefreshMaterial()
    {
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
            for (int i = 0; i < block.packageList.Count; i++)
                CrowdMaterial.Prepare(block.packageList[i].material, cache, i);
    }

    static Texture2D MakeTexture(AnimationFile.Texels texels)
    {
        var texture = new Texture2D(texels.Width, texels.Height, GraphicsFormat.R16G16B16A16_SFloat)
        {
            filterMode = FilterMode.Point,
        };
        texture.LoadRawTextureData(texels.Data.Span);
        texture.Apply(updateMipmaps: false, makeNoLongerReadable: true);
        return texture;
    }

    /// <summary>
    /// Returns the index in the character's list for each bone of a renderer, or null if both lists are the same.
    /// </summary>
    static int[]? Remap(SkinnedMeshRenderer renderer, Transform?[] bones)
    {
        Transform?[] own = renderer.bones;
        // A renderer without its own bones uses those of the character.
        return own.Length == 0 || own.AsSpan().SequenceEqual(bones)
            ? null
            : Array.ConvertAll(own, bone => Array.IndexOf(bones, bone));
    }

    static Matrix4x4 PlaceOfBone(in Matrix4x4 bindPose)
    {
        Matrix4x4 place = bindPose.inverse;
        return Matrix4x4.TRS(place.GetColumn(3), place.rotation, Vector3.one);
    }

    /// <summary>
    /// Returns the transform of an object relative to an ancestor. It is calculated from local values, so that it is identical
    /// for all copies of a character regardless of their positions.
    /// </summary>
    static Matrix4x4 LocalPlace(Transform thing, Transform above)
    {
        Matrix4x4 place = Matrix4x4.identity;
        for (; thing != above; thing = thing.parent!)
            place = Matrix4x4.TRS(thing.localPosition, thing.localRotation, thing.localScale) * place;
        return place;
    }
}

/// <summary>The place where an object is attached to a character.</summary>
/// <param name="Bone">The index of the bone.</param>
/// <param name="BindPose">The matrix from the character to the bone in the bind pose.</param>
public readonly record struct AttachmentPlace(AnimationInstance Parent, int Bone, Matrix4x4 BindPose);
