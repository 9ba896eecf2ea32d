namespace Engine.Rendering;

/// <summary>
/// The one road of every mesh to the device. Per-object data and the list of which object each instance is lie in
/// buffers that the program writes straight into; a draw then costs one call for any number of instances.
/// </summary>
static class MeshDraws
{
    /// <summary>
    /// Room for objects that draws of this frame refer to by their number, <paramref name="first"/> for the first. To be
    /// written once, front to back, and not read.
    /// </summary>
    public static Span<ObjectData> AddObjects(int count, out int first) => throw new NotImplementedException();

    /// <summary>Where an object stood in the last frame, for <see cref="ObjectData.Previous"/>.</summary>
    public static uint AddPreviousMatrix(in Matrix4x4 matrix) => throw new NotImplementedException();

    /// <summary>Room for a list of object numbers: one entry an instance of the draws that follow.</summary>
    public static Span<int> AddInstances(int count, out int first) => throw new NotImplementedException();

    /// <summary>
    /// Draws instances <paramref name="first"/> and on. Consecutive draws with the same material and pass cost no state
    /// change.
    /// </summary>
    public static void Draw(
        Mesh mesh,
        int subMesh,
        Material material,
        int pass,
        int first,
        int count,
        MaterialPropertyBlock? properties = null
    ) => throw new NotImplementedException();

    /// <summary>Replaces the stencil state of the draws that follow; the default value gives the shaders theirs back.</summary>
    public static void Override(in RenderStateBlock state) => throw new NotImplementedException();
}
