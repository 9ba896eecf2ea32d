using Engine;
using Engine.UI;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Keeps a name plate over the head of its figure. The plate comes and goes by two states of its own animation: it is shown while the
/// head is before the camera, within the margins of the screen and not in the fog.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class UIHeadInfoComp : Component
{
    Camera? camera;
    Camera? uiCamera;
    Transform? ui_head;
    Animator? curAnim;
    Vector3 point;
    bool curstate;

    /// <summary>The plate takes its state up with the next update, whatever it was before.</summary>
    bool firsttime;

    /// <summary>How often the plate's animation had begun anew when it was told its state.</summary>
    int restarts;

    [NotStored]
    public string _name = "";

    /// <summary>The plate. A copy of the figure needs one of its own.</summary>
    [NotStored]
    public RectTransform? UIprefab;

    /// <summary>How much higher than the head the plate is, in units of its canvas.</summary>
    public float UIHeadInfoPosOffeset;

    /// <summary>Kept for scripts.</summary>
    public float UIHeadInfoPosOffesetTrack;

    /// <summary>How far from the edges of the screen plates are shown: left, right, upper and lower.</summary>
    public float HorizontalLMarginOffeset;
    public float HorizontalRMarginOffeset;
    public float VerticalUMarginOffeset;
    public float VerticalDMarginOffeset;

    /// <summary>How much fog hides a plate; 0 for full fog.</summary>
    public int FogThreshold;

    [NotStored]
    public FogTextureData? fogTextureData;
    public string AnimatorInName = "npc_info_in";
    public string AnimatorOutName = "npc_info_out";

    public override void Start() => HotFix.Replaces(408, this);

    /// <param name="uiPrefab">The plate, whose object has the animation.</param>
    /// <param name="offsets">The margins: left, right, upper, lower.</param>
    /// <param name="fogdata">The fog that hides figures, if there is any.</param>
    public void SetParam(
        string name,
        RectTransform uiPrefab,
        float uiHeadInfoPosOffeset,
        string anim_in_name,
        string anim_out_name,
        float[] offsets,
        FogTextureData? fogdata
    )
    {
        if (HotFix.Replaces(413, this, name, uiPrefab, uiHeadInfoPosOffeset, anim_in_name, anim_out_name, offsets, fogdata))
            return;
        (_name, UIprefab, UIHeadInfoPosOffeset) = (name, uiPrefab, uiHeadInfoPosOffeset);
        (AnimatorInName, AnimatorOutName) = (anim_in_name, anim_out_name);
        HorizontalLMarginOffeset = offsets[0];
        HorizontalRMarginOffeset = offsets[1];
        VerticalUMarginOffeset = offsets[2];
        VerticalDMarginOffeset = offsets[3];
        firsttime = true;
        curAnim = uiPrefab.GetComponent<Animator>();
        fogTextureData = fogdata;
    }

    public override void OnEnable()
    {
        if (HotFix.Replaces(410, this))
            return;
        firsttime = true;
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(414, this))
            return;
        ShowNpcName(false);
    }

    public override void LateUpdate()
    {
        if (HotFix.Replaces(409, this))
            return;
        UpdateHeadInfo();
    }

    public void UpdateHeadInfo()
    {
        if (HotFix.Replaces(411, this) || !FindCameras())
            return;
        // The marker may belong to a model that is still being loaded, or is exchanged.
        if (!Plates.IsOn(this, ui_head))
            ui_head =
                Plates.Find(this, GameObjectExtend.HeadMarker) ?? Plates.Find(this, GameObjectExtend.HeadMarker, mayBeOff: true);
        Vector3 head = (ui_head ?? transform).position;
        point = camera!.WorldToScreenPoint(head);
        ShowNpcName(Place(head) && fogTextureData?.HasFog(head, FogThreshold) != true);
    }

    /// <summary>Shows the plate or hides it, when that is not so already.</summary>
    public void ShowNpcName(bool state)
    {
        if (HotFix.Replaces(412, this, state) || !curAnim.Exists())
            return;
        if (!curAnim.sceneObject.activeInHierarchy)
        {
            firsttime = true;
            return;
        }
        bool isNew = firsttime || restarts != curAnim.restarts;
        if (!isNew && state == curstate)
            return;
        // What was hidden before needs not be seen going.
        curAnim.Play(state ? AnimatorInName : AnimatorOutName, 0, state || curstate && !isNew ? 0f : 1f);
        (firsttime, curstate, restarts) = (false, state, curAnim.restarts);
    }

    bool FindCameras()
    {
        camera = Camera.main;
        if (!uiCamera.Exists())
            uiCamera = Plates.FindUICamera();
        return camera is not null && uiCamera is not null;
    }

    /// <summary>Puts the plate over the head; true when it can be seen there. Of a head behind the camera it keeps the last place.</summary>
    bool Place(Vector3 head)
    {
        if (!UIprefab.Exists() || UIprefab.parent is not RectTransform layer || !IsBeforeCamera(head))
            return false;
        if (
            Plates.CanvasAbove(UIprefab) is not { } canvas
            || !layer.ScreenPointToLocalPoint(new(point.x, point.y), Plates.CameraOf(canvas, uiCamera), out Vector2 place)
        )
            return false;
        place.y += UIHeadInfoPosOffeset;
        UIprefab.localPosition = new(place.x, place.y, UIprefab.localPosition.z);
        return IsWithinMargins(place - layer.rect.center, layer.rect.size * 0.5f);
    }

    bool IsBeforeCamera(Vector3 head)
    {
        Vector3 way = head - camera!.transform.position;
        return Vector3.Dot(camera.transform.forward, way) > 0f || way.normalized.Equals(Vector3.zero);
    }

    bool IsWithinMargins(Vector2 at, Vector2 half) =>
        (at.y >= 0f ? half.y > at.y + VerticalUMarginOffeset : half.y > VerticalDMarginOffeset - at.y)
        && (at.x >= 0f ? half.x > at.x + HorizontalRMarginOffeset : half.x > HorizontalLMarginOffeset - at.x);
}
