namespace VoskEngine;

/// <summary>
/// Specifies what the start and the end of a line are attached to: T is a transform that the line follows, V is a fixed position.
/// </summary>
public enum ConnectType
{
    T2T = 0,
    V2T = 1,
    T2V = 2,
    V2V = 3,
}

static class ConnectTypes
{
    public static bool FollowsStart(this ConnectType type) => type is ConnectType.T2T or ConnectType.T2V;

    public static bool FollowsEnd(this ConnectType type) => type is ConnectType.T2T or ConnectType.V2T;
}
