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
        BoneAttachment? attachment = null
    )
    {
        int skinnedCount = lodInfo.skinnedMeshRenderer.Length;
        for (int i = 0; i < lodInfo.vextexCacheList.Length; i++)
        {
            Renderer? renderer =
                i < skinnedCount
                    ? lodInfo.skinnedMeshRenderer[i]
                    : lodInfo.meshFilter[i - skinnedCount].GetComponent<MeshRenderer>();
            Mesh? mesh =
                i < skinnedCount ? lodInfo.skinnedMeshRenderer[i].sharedMesh : lodInfo.meshFilter[i - skinnedCount].sharedMesh;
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
            var (bone, placement) = i < skinnedCount ? default : GetPlacement(renderer.transform);
            CacheKey key = new(mesh, prototypeName, attachment?.Parent.protoTypeName ?? "", bone, placement);
            if (!vertexCachePool.TryGetValue(key, out VertexCache? cache))
            {
                FreeUnloaded();
                vertexCachePool[key] = cache = CreateCache(key, renderer, bonePerVertex);
            }
            MaterialSet materials = new(renderer.sharedMaterials);
            if (!cache.instanceBlockList.TryGetValue(materials, out MaterialBlock? block))
                cache.instanceBlockList[materials] = block = new(materials, renderer.shadowCastingMode != ShadowCastingMode.Off);
            (lodInfo.vextexCacheList[i], lodInfo.materialBlockList[i]) = (cache, block);
        }

        VertexCache CreateCache(CacheKey key, Renderer renderer, int bonePerVertex)
        {
            int posesIndex = FindTexture_internal(attachment?.Parent.protoTypeName ?? prototypeName);
            Mesh? coarser = key.Mesh.coarser;
            var cache = new VertexCache(key, posesIndex)
            {
                bindPose = bindPose,
                // Fewer bones per vertex are sufficient at a distance.
                Coarser =
                    coarser.Exists() && coarser.isReadable
                        ? CreateCache(key with { Mesh = coarser }, renderer, Math.Max(bonePerVertex / 2, 1))
                        : null,
            };
            if (renderer is SkinnedMeshRenderer skin)
                cache.Follow(key.Mesh.boneWeights, MapBones(skin, bones), bonePerVertex);
            else
                cache.Attach(key.Bone, key.LocalMatrix);
            cache.WriteBones();
            return cache;
        }

        // Returns the index of the bone to which the object is attached, and its transform in the bind pose of the character.
        (int Bone, Matrix4x4 LocalMatrix) GetPlacement(Transform attachedTransform)
        {
            if (attachment is { } placement)
            {
                Matrix4x4 boneMatrix = GetBoneMatrix(placement.BindPose) * Matrix4x4.Scale(lodInfo.root.localScale);
                return (placement.Bone, boneMatrix * GetRelativeMatrix(attachedTransform, lodInfo.root));
            }
            for (Transform? ancestor = attachedTransform.parent; ancestor is not null; ancestor = ancestor.parent)
                if (Array.IndexOf(bones, ancestor) is >= 0 and var bone)
                    return (bone, GetBoneMatrix(bindPose[bone]) * GetRelativeMatrix(attachedTransform, ancestor));
            return (0, GetRelativeMatrix(attachedTransform, lodInfo.root));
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
                || aniInstanceList.Exists(character => character.Exists() && character.lodInfo!.vextexCacheList.Contains(cache))
            )
                continue;
            vertexCachePool.Remove(key);
            cache.Free();
        }
    }

    /// <summary>
    /// Returns the index of a prototype's poses in <see cref="animationTextureList"/>, or -1 if there are none.
    /// </summary>
    public int FindTexture_internal(string name) => animationTextureList.FindIndex(texture => texture.name == name);

    public AnimationTexture? FindTexture(string name) => FindTexture(FindTexture_internal(name));

    public AnimationTexture? FindTexture(int index) =>
        (uint)index < (uint)animationTextureList.Count ? animationTextureList[index] : null;

    /// <summary>Uploads the poses of a file to the GPU, unless the prototype already has poses.</summary>
    internal bool ImportAnimationTexture(string prototypeName, AnimationFile file)
    {
        if (FindTexture_internal(prototypeName) >= 0)
            return true;
        BlendedPoses[] blendedPoses = blendsPoses
            ? Array.ConvertAll(file.Textures, texels => new BlendedPoses(texels, file.BlockWidth, file.BlockHeight))
            : [];
        animationTextureList.Add(
            new()
            {
                name = prototypeName,
                blockWidth = file.BlockWidth,
                blockHeight = file.BlockHeight,
                boneTexture = blendsPoses
                    ? Array.ConvertAll(blendedPoses, static poses => poses.texture)
                    : Array.ConvertAll(file.Textures, CreateTexture),
                texels = file.Textures,
                blendedPoses = blendedPoses,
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
                CrowdMaterial.SetPoseTexture(block.packageList[i].material, cache, i);
    }

    static Texture2D CreateTexture(AnimationFile.Texels texels)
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
    /// Returns the index of each bone of a renderer in the character's list of bones, or null if both lists are the same.
    /// Missing bones have the index -1.
    /// </summary>
    static int[]? MapBones(SkinnedMeshRenderer renderer, Transform?[] bones)
    {
        Transform?[] rendererBones = renderer.bones;
        // A renderer without its own bones uses those of the character.
        return rendererBones.Length == 0 || rendererBones.AsSpan().SequenceEqual(bones)
            ? null
            : Array.ConvertAll(rendererBones, bone => Array.IndexOf(bones, bone));
    }

    static Matrix4x4 GetBoneMatrix(in Matrix4x4 bindPose)
    {
        Matrix4x4 matrix = bindPose.inverse;
        return Matrix4x4.TRS(matrix.GetColumn(3), matrix.rotation, Vector3.one);
    }

    /// <summary>
    /// Returns the transform of an object relative to an ancestor. It is calculated from local values, so that it is identical
    /// for all copies of a character regardless of their positions.
    /// </summary>
    static Matrix4x4 GetRelativeMatrix(Transform descendant, Transform ancestor)
    {
        Matrix4x4 matrix = Matrix4x4.identity;
        for (; descendant != ancestor; descendant = descendant.parent!)
            matrix = Matrix4x4.TRS(descendant.localPosition, descendant.localRotation, descendant.localScale) * matrix;
        return matrix;
    }
}

/// <summary>The attachment of an object to a bone of a character.</summary>
/// <param name="Bone">The index of the bone.</param>
/// <param name="BindPose">The matrix from the character to the bone in the bind pose.</param>
public readonly record struct BoneAttachment(AnimationInstance Parent, int Bone, Matrix4x4 BindPose);
