using Engine;
using Engine.UI;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Positions a name plate over the head of its character. The plate is visible while the head is in front of the camera, within
/// the screen margins and not in the fog. Two states of the plate's animator show and hide it.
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

    /// <summary>Whether the next update must set the state of the plate, even if it seems unchanged.</summary>
    bool firsttime;

    /// <summary>The number of restarts of the plate's animator when its state was last set.</summary>
    int restarts;

    [NotStored]
    public string _name = "";

    /// <summary>The name plate. A copy of the character needs a separate plate.</summary>
    [NotStored]
    public RectTransform? UIprefab;

    /// <summary>The distance from the head up to the plate, in units of its canvas.</summary>
    public float UIHeadInfoPosOffeset;

    /// <summary>Not used by the component. Scripts can store a value here.</summary>
    public float UIHeadInfoPosOffesetTrack;

    /// <summary>The distance from the left edge of the screen within which the plate is hidden.</summary>
    public float HorizontalLMarginOffeset;

    /// <summary>The distance from the right edge of the screen within which the plate is hidden.</summary>
    public float HorizontalRMarginOffeset;

    /// <summary>The distance from the upper edge of the screen within which the plate is hidden.</summary>
    public float VerticalUMarginOffeset;

    /// <summary>The distance from the lower edge of the screen within which the plate is hidden.</summary>
    public float VerticalDMarginOffeset;

    /// <summary>The minimum fog density that hides the plate, or 0 if only full fog hides it.</summary>
    public int FogThreshold;

    [NotStored]
    public FogTextureData? fogTextureData;
    public string AnimatorInName = "npc_info_in";
    public string AnimatorOutName = "npc_info_out";

    public override void Start() => HotFix.Replaces(408, this);

    /// <param name="uiPrefab">The name plate. Its object has the animator.</param>
    /// <param name="offsets">The screen margins: left, right, upper, lower.</param>
    /// <param name="fogdata">The fog that hides characters, or null.</param>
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
        // The head marker may belong to a model that is still being loaded or was exchanged.
        if (!Plates.IsOn(this, ui_head))
            ui_head =
                Plates.Find(this, GameObjectExtend.HeadMarker) ?? Plates.Find(this, GameObjectExtend.HeadMarker, mayBeOff: true);
        Vector3 head = (ui_head ?? transform).position;
        point = camera!.WorldToScreenPoint(head);
        ShowNpcName(Place(head) && fogTextureData?.HasFog(head, FogThreshold) != true);
    }

    /// <summary>Shows or hides the plate if its state has changed.</summary>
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
        // Skip the hide animation if the plate was not visible.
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

    /// <summary>
    /// Moves the plate over the head. Returns whether the plate is visible there. If the head is behind the camera, the plate
    /// does not move.
    /// </summary>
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
