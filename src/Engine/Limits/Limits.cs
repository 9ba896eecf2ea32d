namespace Engine;

/// <summary>
/// The limits for amounts that scripts, files and other computers determine. They keep wrong numbers and malicious senders from
/// filling the memory, and are far above the needs of a game. Check each such amount here before allocating memory for it.
/// </summary>
public static class Limits
{
    /// <summary>
    /// The maximum size of a web response in memory, after decompression. Larger responses must be saved to a file.
    /// </summary>
    public static readonly Limit WebResponse = new(256L << 20, "bytes in a web response");

    /// <summary>The maximum size of the body of a request to an HTTP server that runs in the client.</summary>
    public static readonly Limit RequestBody = new(256L << 20, "bytes in the body of a request");

    /// <summary>
    /// The maximum total size of the requests that an HTTP server in the client has not answered, including those that are
    /// still being received. When the limit is exceeded, the server closes the connection whose requests need the most memory.
    /// </summary>
    public static readonly Limit UnansweredRequests = new(512L << 20, "bytes of requests that the server has not answered");

    /// <summary>
    /// The maximum size of the responses that a peer has not received yet. Above the limit, an HTTP server in the client reads
    /// no further requests from that peer.
    /// </summary>
    public static readonly Limit UnreceivedResponses = new(1L << 20, "bytes of responses that the peer has not received");

    /// <summary>
    /// The maximum size of the messages from scripts that the game server has not received yet. Above the limit, the connection
    /// is closed.
    /// </summary>
    public static readonly Limit UnreceivedMessages = new(64L << 20, "bytes of messages that the game server has not received");

    public static readonly Limit SubMeshes = new(1 << 16, "sub-meshes of a mesh");

    public static readonly Limit SkyTableSize = new(1024, "texels along a side of the sky's lookup tables");

    public static readonly Limit ColorSteps = new(64, "steps of a color in the lookup table for color grading");

    public static readonly Limit PlayableInputs = new(1 << 16, "inputs of a playable");

    public static readonly Limit ListEntries = new(1 << 20, "entries of a list");

    public static readonly Limit LinePoints = new(1 << 20, "points of a line");

    public static readonly Limit CircleVertices = new(1 << 14, "vertices of a circle");

    public static readonly Limit Particles = new(1 << 20, "particles of a system");

    public static readonly Limit SpriteSheetTiles = new(1 << 16, "tiles on a sprite sheet");

    public static readonly Limit FurLayers = new(256, "layers of fur");

    public static readonly Limit TreeNodes = new(1 << 22, "nodes of a tree");

    /// <summary>The maximum number of bytes that a script can read or reserve in a single call.</summary>
    public static readonly Limit ReadBytes = new(256L << 20, "bytes in a single call");
}
