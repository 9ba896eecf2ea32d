using Engine;
using Engine.UI;

namespace VoskEngine;

/// <summary>
/// What elements that follow something in the scene have in common. Their turn comes after that of the figures that follow others, as
/// riders do.
/// </summary>
static class Plates
{
    internal static Camera? FindUICamera() => SceneObject.FindWithTag("UICamera")?.GetComponent<Camera>();

    /// <summary>An object of the figure that is active now: models can be exchanged, and those that are off keep their places.</summary>
    internal static Transform? FindActive(SceneObject figure, string name) =>
        Array.Find(figure.GetComponentsInChildren<Transform>(), at => at.name == name);

    internal static Canvas? CanvasAbove(Transform element) => element.parent?.sceneObject.GetComponentInParent<Canvas>();

    /// <summary>The camera that shows what stands on a canvas; without a canvas that of the UI.</summary>
    internal static Camera? CameraOf(Canvas? canvas, Camera? uiCamera) => canvas is null ? uiCamera : canvas.worldCamera;
}
