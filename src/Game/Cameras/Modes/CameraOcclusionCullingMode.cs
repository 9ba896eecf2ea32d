using Engine;
using Interpreter.Binding;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// A post mode that reports to a script which objects hide given points from the camera, and which objects no longer hide them.
/// </summary>
[ScriptApi]
public sealed class CameraOcclusionCullingMode(Vector3[] battleBox, float len, int layer, PyObject? callback) : BaseCameraMode
{
    public Vector3[] battleBoxPos = battleBox;

    /// <summary>
    /// The length of the rays from the camera towards the points. Objects behind a point are also reported if a ray reaches
    /// them.
    /// </summary>
    public float raycastLen = len;
    public int cullingLayer = layer;
    public PyObject? onOcclusion = callback;

    /// <summary>The objects that currently hide a point.</summary>
    public List<SceneObject> cullingGoList = [];

    /// <summary>The objects that hid a point in the last update but no longer do.</summary>
    public List<SceneObject> lastCullingGoList = [];

    readonly List<RaycastHit> hits = [];

    public override void Update(VirtualCamera virtualCamera)
    {
        if (HotFix.Replaces(141, this, virtualCamera))
            return;
        base.Update(virtualCamera);
        (lastCullingGoList, cullingGoList) = (cullingGoList, lastCullingGoList);
        lastCullingGoList.RemoveAll(static o => !o.Exists());
        cullingGoList.Clear();
        foreach (Vector3 point in battleBoxPos)
            CheckOcclusionCulling(virtualCamera, point);
        onOcclusion?.PyObjectCall(cullingGoList, lastCullingGoList);
    }

    public void CheckOcclusionCulling(VirtualCamera virtualCamera, Vector3 boxPoint)
    {
        if (HotFix.Replaces(142, this, virtualCamera, boxPoint))
            return;
        var ray = new Ray(virtualCamera.position, boxPoint - virtualCamera.position);
        hits.Clear();
        Physics.RaycastAll(ray, hits, raycastLen, 1 << cullingLayer);
        foreach (RaycastHit hit in hits)
        {
            SceneObject hitObject = hit.collider.sceneObject;
            if (!cullingGoList.Contains(hitObject))
                cullingGoList.Add(hitObject);
            lastCullingGoList.Remove(hitObject);
        }
    }
}
