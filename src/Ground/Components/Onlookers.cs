using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The cameras that render the terrain. A camera that is rendered manually is included for some time after each rendering. Must
/// be used on the main thread.
/// </summary>
public sealed class Onlookers
{
    /// <summary>
    /// The maximum number of cameras. The same value is defined in content/shaders/include/LandShape.glsl. If there are more, the
    /// first ones are used.
    /// </summary>
    public const int Most = 8;

    const int FramesToRemember = 300;

    readonly List<Onlooker> all = new(Most);
    readonly List<Eye> eyes = new(Most);

    /// <summary>
    /// Gets or sets the layer of the terrain. Cameras that do not render this layer, such as portrait cameras, are ignored.
    /// </summary>
    public int Layer { get; set; }

    /// <summary>Gets any of the cameras, or null if there are none.</summary>
    public Camera? Any => all.Find(static onlooker => onlooker.Camera.Exists()).Camera;

    /// <summary>Registers a camera that renders in this frame.</summary>
    /// <param name="hasTiles">
    /// Whether the camera renders the terrain with tiles. Otherwise the material layers are blended.
    /// </param>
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

    /// <summary>Returns the positions of all cameras. The result is valid until the next call.</summary>
    public ReadOnlySpan<Eye> Look()
    {
        for (int i = all.Count - 1; i >= 0; i--)
            if (!all[i].Camera.Exists() || all[i].Frame < Time.frameCount - FramesToRemember)
                all.RemoveAt(i);
        // Include running cameras before their first frame, so that it is already correct.
        for (int i = 0; i < Camera.Running.Count; i++)
            if (Camera.Running[i] is var running && running.Exists() && IndexOf(running) == all.Count)
                Note(running, hasTiles: running == Camera.main);
        eyes.Clear();
        foreach (Onlooker onlooker in all)
            eyes.Add(new(onlooker.Camera.transform.position, onlooker.HasTiles));
        return CollectionsMarshal.AsSpan(eyes);
    }

    /// <summary>Returns the index of a camera, or the number of cameras if it is not in the list.</summary>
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

    /// <param name="HasTiles">Whether the camera renders the terrain with tiles.</param>
    public readonly record struct Eye(Vector3 Place, bool HasTiles);

    readonly record struct Onlooker(Camera Camera, bool HasTiles, int Frame);
}
