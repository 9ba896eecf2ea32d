using Engine;

/// <summary>Provides methods for the markers of the debug views. The sprites of a marker are on its child objects.</summary>
static class Markers
{
    /// <summary>The height of markers above the objects that they mark.</summary>
    internal const float Height = 10f;

    internal static SpriteRenderer GetSprite(Transform marker, string name) => marker.Find(name)!.GetComponent<SpriteRenderer>()!;

    /// <summary>Creates a marker with the given size and color.</summary>
    internal static SceneObject Create(
        SceneObject template,
        Transform parent,
        Vector3 position,
        float width,
        float height,
        Color color
    )
    {
        SceneObject marker = Engine.Object.Instantiate(template, position, Quaternion.identity, parent);
        SpriteRenderer sprite = GetSprite(marker.transform, "sprite");
        sprite.transform.localScale = new(width, height, 1f);
        sprite.color = color;
        return marker;
    }

    /// <summary>Moves a marker smoothly towards its target position.</summary>
    internal static void MoveTowards(Transform marker, Vector3 target, float speed)
    {
        if (Vector3.Distance(marker.position, target) >= 0.001f)
            marker.position = Vector3.MoveTowards(marker.position, target, speed * Time.deltaTime);
    }
}
