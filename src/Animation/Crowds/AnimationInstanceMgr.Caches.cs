using Engine;

namespace VoskPallad;

// The meshes and materials that crowds are drawn with.
public sealed partial class AnimationInstanceMgr
{
    readonly Dictionary<CacheKey, VertexCache> vertexCachePool = [];

    public Dictionary<CacheKey, VertexCache> GetVertexCachePool() => vertexCachePool;

    public VertexCache? FindVertexCache(CacheKey key) => vertexCachePool.GetValueOrDefault(key);

    /// <summary>Finds out for each renderer of a figure what draws it in a crowd, and makes what is missing.</summary>
    /// <param name="bones">The figure's bones, all those of its renderers together; a thing without any has none.</param>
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
                Debug.LogError($"[Animation Instance] the vertices of {mesh} are on the device only", renderer);
                continue;
            }
            // A skin follows all bones, anything else hangs on one.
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
                // From afar nobody sees how soft a knee is.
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

        // The number of the bone that a thing hangs on, and its place in the pose that the figure's mesh is given in.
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

    /// <summary>Meshes that were unloaded with their scene come anew with the next one; what was made of them goes when nobody shows it.</summary>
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

    /// <summary>The place of a prototype's poses in the list; -1 when it has none.</summary>
    public int FindTexture_internal(string name) => animationTextureList.FindIndex(texture => texture.name == name);

    public AnimationTexture? FindTexture(string name) => FindTexture(FindTexture_internal(name));

    public AnimationTexture? FindTexture(int index) =>
        (uint)index < (uint)animationTextureList.Count ? animationTextureList[index] : null;

    /// <summary>Brings the poses of a file to the device, unless the prototype has some.</summary>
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

    /// <summary>Gives all materials their poses again.</summary>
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

    /// <summary>For each bone of a renderer its number among the figure's; null when they are the same.</summary>
    static int[]? Remap(SkinnedMeshRenderer renderer, Transform?[] bones)
    {
        Transform?[] own = renderer.bones;
        // One without bones has been made for the figure's own.
        return own.Length == 0 || own.AsSpan().SequenceEqual(bones)
            ? null
            : Array.ConvertAll(own, bone => Array.IndexOf(bones, bone));
    }

    static Matrix4x4 PlaceOfBone(in Matrix4x4 bindPose)
    {
        Matrix4x4 place = bindPose.inverse;
        return Matrix4x4.TRS(place.GetColumn(3), place.rotation, Vector3.one);
    }

    /// <summary>The place of a thing relative to one above it, the same for all copies of a figure wherever they stand.</summary>
    static Matrix4x4 LocalPlace(Transform thing, Transform above)
    {
        Matrix4x4 place = Matrix4x4.identity;
        for (; thing != above; thing = thing.parent!)
            place = Matrix4x4.TRS(thing.localPosition, thing.localRotation, thing.localScale) * place;
        return place;
    }
}

/// <summary>Where something hangs on a figure.</summary>
/// <param name="Bone">The bone's number.</param>
/// <param name="BindPose">From the figure to the bone, in the pose that its mesh is given in.</param>
public readonly record struct AttachmentPlace(AnimationInstance Parent, int Bone, Matrix4x4 BindPose);
