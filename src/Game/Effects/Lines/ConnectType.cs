namespace VoskEngine;

/// <summary>What the ends of a line hold on to, the start first: T is a transform that it follows, V a place.</summary>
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
