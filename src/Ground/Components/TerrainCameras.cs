using System.Runtime.InteropServices;
using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// The cameras that render the terrain. A camera stays in the list for 300 frames after it was last rendered. Must be used on
/// the main thread.
/// </summary>
public sealed class TerrainCameras
{
    /// <summary>
    /// The maximum number of cameras. The same value is defined in content/shaders/include/LandShape.glsl. Further cameras are
    /// ignored until one of the registered cameras stops rendering.
    /// </summary>
    public const int MaxCount = 8;

    const int MaxAgeInFrames = 300;

    readonly List<Entry> entries = new(MaxCount);
    readonly List<Viewpoint> viewpoints = new(MaxCount);

    /// <summary>
    /// Gets or sets the layer of the terrain. Cameras that do not render this layer, such as portrait cameras, are ignored.
    /// </summary>
    public int Layer { get; set; }

    /// <summary>Gets any of the cameras, or null if there are none.</summary>
    public Camera? AnyCamera => entries.Find(static entry => entry.Camera.Exists()).Camera;

    /// <summary>Registers a camera that renders in this frame.</summary>
    /// <param name="hasTiles">
    /// Whether the camera renders the terrain with tiles. Otherwise the material layers are blended.
    /// </param>
    public void Register(Camera camera, bool hasTiles)
    {
        if (!camera.cullingMask.Contains(Layer))
            return;
        int index = IndexOf(camera);
        if (index == MaxCount && entries[index = FindOldest()].Frame >= Time.frameCount - 1)
            return;
        Entry entry = new(camera, hasTiles, Time.frameCount);
        if (index == entries.Count)
            entries.Add(entry);
        else
            entries[index] = entry;
    }

    /// <summary>
    /// Returns the positions of all enabled or recently rendered cameras. The result is valid until the next call.
    /// </summary>
    public ReadOnlySpan<Viewpoint> GetViewpoints()
    {
        for (int i = entries.Count - 1; i >= 0; i--)
            if (!entries[i].Camera.Exists() || entries[i].Frame < Time.frameCount - MaxAgeInFrames)
                entries.RemoveAt(i);
        // Include running cameras before their first frame, so that it is already correct.
        for (int i = 0; i < Camera.EnabledCameras.Count; i++)
            if (Camera.EnabledCameras[i] is var camera && camera.Exists() && IndexOf(camera) == entries.Count)
                Register(camera, hasTiles: camera == Camera.main);
        viewpoints.Clear();
        foreach (Entry entry in entries)
            viewpoints.Add(new(entry.Camera.transform.position, entry.HasTiles));
        return CollectionsMarshal.AsSpan(viewpoints);
    }

    /// <summary>Returns the index of a camera, or the number of cameras if it is not in the list.</summary>
    int IndexOf(Camera camera)
    {
        int index = 0;
        while (index < entries.Count && entries[index].Camera != camera)
            index++;
        return index;
    }

    int FindOldest()
    {
        int oldest = 0;
        for (int i = 1; i < entries.Count; i++)
            if (entries[i].Frame < entries[oldest].Frame)
                oldest = i;
        return oldest;
    }

    /// <param name="HasTiles">Whether the camera renders the terrain with tiles.</param>
    public readonly record struct Viewpoint(Vector3 Position, bool HasTiles);

    readonly record struct Entry(Camera Camera, bool HasTiles, int Frame);
}
