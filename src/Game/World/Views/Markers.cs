using Engine;

/// <summary>The markers of the debug views, which have their pictures on objects below them.</summary>
static class Markers
{
    /// <summary>How far above what they mark they lie.</summary>
    internal const float Height = 10f;

    internal static SpriteRenderer Sprite(Transform marker, string name) => marker.Find(name)!.GetComponent<SpriteRenderer>()!;

    /// <summary>A new marker whose picture has this size and colour.</summary>
    internal static SceneObject Add(SceneObject template, Transform below, Vector3 place, float width, float height, Color color)
    {
        SceneObject marker = Engine.Object.Instantiate(template, place, Quaternion.identity, below);
        SpriteRenderer picture = Sprite(marker.transform, "sprite");
        picture.transform.localScale = new(width, height, 1f);
        picture.color = color;
        return marker;
    }

    /// <summary>Lets a marker glide to its place.</summary>
    internal static void Move(Transform marker, Vector3 target, float speed)
    {
        if (Vector3.Distance(marker.position, target) >= 0.001f)
            marker.position = Vector3.MoveTowards(marker.position, target, speed * Time.deltaTime);
    }
}
