using Engine;

namespace VoskPallad;

/// <summary>
/// A figure, or a thing that a figure carries, that is drawn as part of a crowd. Its own renderers are switched off, and its
/// animations come from the file of its prototype; each figure plays them by itself.
/// </summary>
[ScriptApi]
public sealed partial class AnimationInstance : Component
{
    /// <summary>The name of the file with its animations, which all figures of a kind share.</summary>
    public string protoTypeName = "";

    /// <summary>Lets it go as its animations say; otherwise they play on the spot.</summary>
    public bool applyRootMotion;

    /// <summary>How many bones may move a vertex, 1 to 4.</summary>
    public int bonePerVertex = 4;

    Matrix4x4[] bindPoses = [];

    /// <summary>Whether it is drawn. It goes on playing all the same.</summary>
    public bool visible { get; set; }

    /// <summary>The figure that carries it.</summary>
    public AnimationInstance? parentInstance { get; internal set; }

    internal Transform worldTransform { get; private set; } = null!;

    /// <summary>Where it was drawn last; null before the first time.</summary>
    internal Matrix4x4? shownPlace { get; set; }
    internal LodInfo? lodInfo { get; private set; }
    internal AnimationTexture? poses { get; private set; }

    /// <summary>The bones of all its renderers, in the order of the baked poses; null for one that the figure lacks.</summary>
    internal Transform?[] allTransforms { get; private set; } = [];

    /// <summary>It has no skin, and is there to be carried.</summary>
    internal bool isMeshRender { get; private set; }

    /// <summary>It is posed, or carried by somebody who is.</summary>
    internal bool takesPart => aniIndex >= 0 || isMeshRender && parentInstance.Exists();

    /// <summary>What somebody carries is not seen without him.</summary>
    internal bool isSeen =>
        visible && isActiveAndEnabled && (parentInstance is not { } carrier || carrier.takesPart && carrier.isSeen);

    /// <summary>Whether it is drawn in the place of a renderer, which then has to stay off.</summary>
    [NoVAzaviz]
    public bool Replaces(Renderer renderer)
    {
        SetUp();
        return lodInfo is { } looks && (looks.skinnedMeshRenderer.Contains(renderer) || looks.meshRenderer.Contains(renderer));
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

    // Also when it was never active: it may have become part of the crowd all the same.
    protected override void TakeApart()
    {
        base.TakeApart();
        parentInstance?.Deattach(this);
        foreach (AnimationInstance attachment in listAttachment.ToArray())
            Deattach(attachment);
        if (isRegistered && AnimationInstanceMgr.HasInstance)
            AnimationInstanceMgr.Instance.RemoveInstance(this);
    }

    bool isRegistered;

    /// <summary>Becomes part of the crowd. That happens once: when somebody needs it, or with the first frame.</summary>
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

    /// <summary>Finds its animations and looks. False when there are none: then it stays hidden.</summary>
    internal bool InitAnimation()
    {
        isMeshRender = lodInfo!.skinnedMeshRenderer.Length == 0;
        if (!isMeshRender)
        {
            if (AnimationTextureMgr.Instance.FindAnimationInfo(protoTypeName) is not { } known)
                return false;
            Prepare(known.listAniInfo, known.extraBoneInfo);
        }
        return isRegistered = true;
    }

    void Prepare(List<AnimationInfo> infoList, ExtraBoneInfo? extraBoneInfo)
    {
        aniInfo = infoList;
        var places = new List<Matrix4x4>();
        allTransforms = RuntimeHelper.MergeBone(lodInfo!.skinnedMeshRenderer, places);
        if (extraBoneInfo is not null)
        {
            Transform[] all = sceneObject.GetParts<Transform>();
            allTransforms =
            [
                .. allTransforms,
                .. extraBoneInfo.extraBone.Select(name => Array.Find(all, transform => transform.name == name)),
            ];
            places.AddRange(extraBoneInfo.extraBindPose);
        }
        bindPoses = [.. places];
        AnimationInstanceMgr.Instance.AddMeshVertex(protoTypeName, lodInfo, allTransforms, bindPoses, bonePerVertex);
        if (GetComponent<Animator>() is { } animator)
            Destroy(animator);
        poses = AnimationInstanceMgr.Instance.FindTexture(protoTypeName);
        PlayAnimation(0);
    }
}
