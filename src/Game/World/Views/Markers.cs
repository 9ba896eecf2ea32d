using Engine;

/// <summary>Provides methods for the markers of the debug views. The sprites of a marker are on its child objects.</summary>
static class Markers
{
    /// <summary>The height of markers above the objects that they mark.</summary>
    internal const float Height = 10f;

    internal static SpriteRenderer Sprite(Transform marker, string name) => marker.Find(name)!.GetComponent<SpriteRenderer>()!;

    /// <summary>Creates a marker with the given size and color.</summary>
    internal static SceneObject Add(SceneObject template, Transform below, Vector3 place, float width, float height, Color color)
    {
        SceneObject marker = Engine.Object.Instantiate(template, place, Quaternion.identity, below);
        SpriteRenderer picture = Sprite(marker.transform, "sprite");
        picture.transform.localScale = new(width, height, 1f);
        picture.color = color;
        return marker;
    }

    /// <summary>Moves a marker smoothly towards its target position.</summary>
    internal static void Move(Transform marker, Vector3 target, float speed)
    {
        if (Vector3.Distance(marker.position, target) >= 0.001f)
            marker.position = Vector3.MoveTowards(marker.position, target, speed * Time.deltaTime);
    }
}
