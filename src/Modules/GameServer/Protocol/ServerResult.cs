namespace Modules.GameServer.Protocol;

/// <summary>The texts of the codes with which servers reject a login.</summary>
static class ServerResult
{
    public static string GetMessage(int code) =>
        code switch
        {
            1 => "Server error",
            2 => "Param invalid",
            3 => "Auth failed",
            4 => "Game server offline",
            5 => "Duplicated login",
            6 => "Enqueue error",
            7 => "Enqueue failed",
            8 => "Invalid session",
            9 => "Kick timeout",
            10 => "Auth code not zero",
            _ => "Unknown error",
        };
}
