using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Main thread: the cameras that show the ground, wherever they stand. One that does not run, and draws a picture now and then, counts for
/// a while after each.
/// </summary>
public sealed class Onlookers
{
    /// <summary>As content/shaders/include/LandShape.glsl has it. When there are more, those that came first count.</summary>
    public const int Most = 8;

    const int FramesToRemember = 300;

    readonly List<Onlooker> all = new(Most);
    readonly List<Eye> eyes = new(Most);

    /// <summary>That of the ground. Cameras that do not see it, such as those of portraits, do not count.</summary>
    public int Layer { get; set; }

    /// <summary>One of them, if there are any.</summary>
    public Camera? Any => all.Find(static onlooker => onlooker.Camera.Exists()).Camera;

    /// <summary>A camera draws now.</summary>
    /// <param name="hasTiles">Otherwise it sees the ground blended.</param>
    public void Note(Camera camera, bool hasTiles)
    {
        if (!camera.cullingMask.Contains(Layer))
            return;
        int place = IndexOf(camera);
        if (place == Most && all[place = IndexOfOldest()].Frame >= Time.frameCount - 1)
            return;
        Onlooker now = new(camera, hasTiles, Time.frameCount);
        if (place == all.Count)
            all.Add(now);
        else
            all[place] = now;
    }

    /// <summary>Where they are. Good until the next call.</summary>
    public ReadOnlySpan<Eye> Look()
    {
        for (int i = all.Count - 1; i >= 0; i--)
            if (!all[i].Camera.Exists() || all[i].Frame < Time.frameCount - FramesToRemember)
                all.RemoveAt(i);
        // Their first picture is to be right, too.
        for (int i = 0; i < Camera.Running.Count; i++)
            if (Camera.Running[i] is var running && running.Exists() && IndexOf(running) == all.Count)
                Note(running, hasTiles: running == Camera.main);
        eyes.Clear();
        foreach (Onlooker onlooker in all)
            eyes.Add(new(onlooker.Camera.transform.position, onlooker.HasTiles));
        return CollectionsMarshal.AsSpan(eyes);
    }

    /// <summary>Their number when it is none of them.</summary>
    int IndexOf(Camera camera)
    {
        int place = 0;
        while (place < all.Count && all[place].Camera != camera)
            place++;
        return place;
    }

    int IndexOfOldest()
    {
        int oldest = 0;
        for (int i = 1; i < all.Count; i++)
            if (all[i].Frame < all[oldest].Frame)
                oldest = i;
        return oldest;
    }

    /// <param name="HasTiles">It shows the ground by its tiles.</param>
    public readonly record struct Eye(Vector3 Place, bool HasTiles);

    readonly record struct Onlooker(Camera Camera, bool HasTiles, int Frame);
}
