namespace Ravlo;

// The JSON messages between the host application and the game. The names are part of the protocol.

public sealed class Login
{
    public string key = "";
    public string userId = "";
    public string token = "";
    public int type;
    public string unique = "";
    public UserData? data;
}

public sealed class UserData
{
    public string IP = "";
    public string country = "";
    public string channelid = "";
    public string network = "";
}

public sealed class ShowEdit
{
    public string key = "ShowEdit";
    public string extra = "";
    public string unique = RavloManager.GetUnique();
}

public sealed class LoadEdit
{
    public string key = "";
    public int type;
    public string content = "";
    public string extra = "";
    public string unique = "";
}

public sealed class Kick
{
    public string key = "Kick";
    public string userId = "";
    public string msg = "";
    public string unique = RavloManager.GetUnique();
}

public sealed class ReLogin
{
    public string key = "ReLogin";
    public string unique = RavloManager.GetUnique();
}

/// <summary>The information about the login that scripts receive.</summary>
public sealed class LoginInfo
{
    public bool isReceiveLoginData;
    public bool is_h5;
    public string token = "";
    public int game_id;

    /// <summary>The <see cref="UserData"/> as JSON text.</summary>
    public string data = "";
    public string user_id = "";
}
