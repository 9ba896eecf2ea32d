using Engine;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// A light that only affects one character. The character shaders apply it if the material has the keyword and the properties
/// below. The scene settings define its brightness and range.
/// </summary>
/// <param name="position">The position of the light.</param>
/// <param name="direction">The direction of the light.</param>
readonly record struct CustomLight(Vector3 position, Vector3 direction)
{
    public const string Keyword = "USE_ADD_CUSTOM_LIGHT";
    public const string PositionProperty = "_CustomLightPosition";
    public const string DirectionProperty = "_CustomLightDirection";

    /// <summary>The distance between the light and the head in meters.</summary>
    const float HeadDistance = 2f;

    public static Transform? FindHead(SceneObject character) =>
        character.GetBoneTransform("Head_M") ?? character.GetBoneTransform("fx_head");

    /// <summary>Creates a light that shines through a point from the given distance.</summary>
    public static CustomLight CreateForPoint(Vector3 point, Vector3 direction, float distance)
    {
        Vector3 unitDirection = direction.normalized;
        return new(point - unitDirection * distance, unitDirection);
    }

    /// <summary>Creates a light that shines on the face from the direction of the camera.</summary>
    public static CustomLight CreateFromCamera(Camera camera, Transform head) =>
        CreateForPoint(head.position, camera.transform.forward, HeadDistance);
}
