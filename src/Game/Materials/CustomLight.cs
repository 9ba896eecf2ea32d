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
    public const string Position = "_CustomLightPosition";
    public const string Direction = "_CustomLightDirection";

    /// <summary>The distance between the light and the head in meters.</summary>
    const float BeforeHead = 2f;

    public static Transform? FindHead(SceneObject figure) =>
        figure.GetBoneTransform("Head_M") ?? figure.GetBoneTransform("fx_head");

    /// <summary>Creates a light that shines through a point from the given distance.</summary>
    public static CustomLight Towards(Vector3 place, Vector3 direction, float distance)
    {
        Vector3 way = direction.normalized;
        return new(place - way * distance, way);
    }

    /// <summary>Creates a light that shines on the face from the direction of the camera.</summary>
    public static CustomLight From(Camera camera, Transform head) => Towards(head.position, camera.transform.forward, BeforeHead);
}
