namespace Engine;

/// <summary>
/// Every limit on what scripts, files and peers may ask of the client, so that no wrong number and no hostile sender fills the
/// memory. They lie far beyond what a game needs. Whoever allocates by a number from one of these checks it here first.
/// </summary>
public static class Limits
{
    /// <summary>Counted after unpacking. What is larger belongs into a file.</summary>
    public static readonly Limit WebAnswer = new(256L << 20, "bytes of an answer from the web");

    public static readonly Limit SubMeshes = new(1 << 16, "parts of a mesh");

    public static readonly Limit SkyTable = new(1024, "texels along a side of the sky's tables");

    public static readonly Limit ColorSteps = new(64, "steps of a color in the table of the grading");
}
