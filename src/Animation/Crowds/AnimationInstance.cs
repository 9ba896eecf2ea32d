using Engine;

namespace VoskPallad;

/// <summary>
/// A character, or an object carried by a character, that is drawn as part of a crowd. Its own renderers are disabled. Its
/// animations are loaded from the file of its prototype, and each instance plays them independently.
/// </summary>
[ScriptApi]
public sealed partial class AnimationInstance : Component
{
    /// <summary>The name of the animation file, which all characters of the same type share.</summary>
    public string protoTypeName = "";

    /// <summary>Whether the animations move the character. Otherwise, they play on the spot.</summary>
    public bool applyRootMotion;

    /// <summary>The maximum number of bones that affect a vertex, from 1 to 4.</summary>
    public int bonePerVertex = 4;

    Matrix4x4[] bindPoses = [];

    /// <summary>
    /// Gets or sets whether the character is drawn. The animation continues while the character is hidden. Enabling the
    /// component sets the property to true.
    /// </summary>
    public bool visible { get; set; }

    /// <summary>Gets the character that carries this object, or null.</summary>
    public AnimationInstance? parentInstance { get; internal set; }

    internal Transform worldTransform { get; private set; } = null!;

    /// <summary>Gets or sets the matrix with which the instance was last drawn, or null if it has not been drawn yet.</summary>
    internal Matrix4x4? lastDrawnMatrix { get; set; }
    internal LodInfo? lodInfo { get; private set; }
    internal AnimationTexture? bakedPoses { get; private set; }

    /// <summary>
    /// Gets the bones of all renderers in the order of the baked poses. Bones that the character does not have are null.
    /// </summary>
    internal Transform?[] allTransforms { get; private set; } = [];

    /// <summary>Gets whether the instance has no skinned mesh. It is then only drawn while a character carries it.</summary>
    internal bool isMeshRender { get; private set; }

    /// <summary>Gets whether the instance has a pose or is attached to a character.</summary>
    internal bool isDrawable => aniIndex >= 0 || isMeshRender && parentInstance.Exists();

    /// <summary>
    /// Gets whether the instance is visible. An attached object is only visible with the character that carries it.
    /// </summary>
    internal bool isVisible =>
        visible && isActiveAndEnabled && (parentInstance is not { } carrier || carrier.isDrawable && carrier.isVisible);

    /// <summary>
    /// Returns whether the crowd draws the instance instead of the given renderer, which must then stay disabled.
    /// </summary>
    [NoVAzaviz]
    public bool Replaces(Renderer renderer)
    {
        SetUp();
        return lodInfo is { } lods && (lods.skinnedMeshRenderer.Contains(renderer) || lods.meshRenderer.Contains(renderer));
    }

    public override void Start() => SetUp();

    public override void OnEnable()
    {
        playSpeed = 1f;
        visible = true;
        foreach (AnimationInstance attachment in listAttachment)
            if (attachment.Exists())
                attachment.sceneObject.SetActive(true);
    }

    public override void OnDisable()
    {
        playSpeed = 0f;
        visible = false;
        foreach (AnimationInstance attachment in listAttachment)
            if (attachment.Exists())
                attachment.sceneObject.SetActive(false);
    }

    // The method must also clean up if the object was never active, because it may nevertheless have been added to the crowd.
    protected override void DestroyCore()
    {
        base.DestroyCore();
        parentInstance?.Deattach(this);
        foreach (AnimationInstance attachment in listAttachment.ToArray())
            Deattach(attachment);
        if (isRegistered && AnimationInstanceMgr.HasInstance)
            AnimationInstanceMgr.Instance.RemoveInstance(this);
    }

    bool isRegistered;

    /// <summary>
    /// Adds the instance to the crowd. This happens once, when the instance is first used or at the latest in its first frame.
    /// If crowds are disabled, the object is deactivated instead.
    /// </summary>
    internal void SetUp()
    {
        if (lodInfo is not null)
            return;
        AnimationInstanceMgr manager = AnimationInstanceMgr.Instance;
        if (!manager.useInstancing)
        {
            sceneObject.SetActive(false);
            return;
        }
        worldTransform = transform;
        bonePerVertex = Math.Clamp(bonePerVertex, 1, (int)QualitySettings.skinWeights);
        lodInfo = new(sceneObject);
        if (GetComponent<Animator>() is { } animator)
            animator.enabled = false;
        manager.AddInstance(sceneObject);
    }

    /// <summary>
    /// Loads the animations of an instance with a skinned mesh. Returns false if they cannot be loaded; the character then
    /// remains hidden.
    /// </summary>
    internal bool InitAnimation()
    {
        isMeshRender = lodInfo!.skinnedMeshRenderer.Length == 0;
        if (!isMeshRender)
        {
            if (AnimationTextureMgr.Instance.FindAnimationInfo(protoTypeName) is not { } info)
                return false;
            Prepare(info.listAniInfo, info.extraBoneInfo);
        }
        return isRegistered = true;
    }

    void Prepare(List<AnimationInfo> infoList, ExtraBoneInfo? extraBoneInfo)
    {
        aniInfo = infoList;
        var matrices = new List<Matrix4x4>();
        allTransforms = RuntimeHelper.MergeBone(lodInfo!.skinnedMeshRenderer, matrices);
        if (extraBoneInfo is not null)
        {
            Transform[] descendants = sceneObject.GetActiveComponents<Transform>();
            allTransforms =
            [
                .. allTransforms,
                .. extraBoneInfo.extraBone.Select(name => Array.Find(descendants, transform => transform.name == name)),
            ];
            matrices.AddRange(extraBoneInfo.extraBindPose);
        }
        bindPoses = [.. matrices];
        AnimationInstanceMgr.Instance.AddMeshVertex(protoTypeName, lodInfo, allTransforms, bindPoses, bonePerVertex);
        if (GetComponent<Animator>() is { } animator)
            Destroy(animator);
        bakedPoses = AnimationInstanceMgr.Instance.FindTexture(protoTypeName);
        PlayAnimation(0);
    }
}
