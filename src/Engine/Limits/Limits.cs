namespace Engine;

/// <summary>
/// Every limit on what scripts, files and peers may ask of the client, so that no wrong number and no hostile sender fills the
/// memory. They lie far beyond what a game needs. Whoever allocates by a number from one of these checks it here first.
/// </summary>
public static class Limits
{
    /// <summary>Counted after unpacking. What is larger belongs into a file.</summary>
    public static readonly Limit WebAnswer = new(256L << 20, "bytes of an answer from the web");

    /// <summary>What a peer may send to a server in the game with one request.</summary>
    public static readonly Limit RequestBody = new(256L << 20, "bytes in the body of a request");

    /// <summary>
    /// The total for all peers of a server, including requests that are still arriving. Beyond it the server closes the connection whose
    /// requests take the most memory.
    /// </summary>
    public static readonly Limit UnansweredRequests = new(512L << 20, "bytes of requests that the server has not answered");

    /// <summary>Of a peer that leaves more than this untaken no further request is read.</summary>
    public static readonly Limit UntakenAnswers = new(1L << 20, "bytes of answers that the peer has not taken");

    /// <summary>What scripts go on sending to a game server that takes nothing.</summary>
    public static readonly Limit UntakenMessages = new(64L << 20, "bytes of messages that the game server has not taken");

    public static readonly Limit SubMeshes = new(1 << 16, "parts of a mesh");

    public static readonly Limit SkyTable = new(1024, "texels along a side of the sky's tables");

    public static readonly Limit ColorSteps = new(64, "steps of a color in the table of the grading");

    public static readonly Limit PlayableInputs = new(1 << 16, "inputs of a playable");

    public static readonly Limit ListEntries = new(1 << 20, "entries of a list");

    public static readonly Limit LinePoints = new(1 << 20, "points of a line");

    public static readonly Limit CircleCorners = new(1 << 14, "corners of a circle");

    public static readonly Limit Particles = new(1 << 20, "particles of a system");

    public static readonly Limit SheetPictures = new(1 << 16, "pictures on a sheet");

    public static readonly Limit FurLayers = new(256, "layers of fur");

    public static readonly Limit TreeNodes = new(1 << 22, "nodes of a tree");

    /// <summary>What a script reads at once, or has room for.</summary>
    public static readonly Limit ReadBytes = new(256L << 20, "bytes at a time");
}
