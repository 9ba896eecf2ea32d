using QMSDK;

namespace Sdk.Desktop;

/// <summary>What is stored of the player and this installation. The names are those in the file.</summary>
sealed class ProfileData
{
    public string deviceId = "";
    public string installId = "";

    /// <summary>All users that there are here, also those that the player has taken off his list.</summary>
    public List<StoredUser> users = [];

    /// <summary>What one can log in with, beside being known here.</summary>
    public List<StoredLogin> logins = [];

    /// <summary>Who the device is when nobody says who he is.</summary>
    public string guestId = "";
    public string lastUserId = "";

    /// <summary>The last user has not logged out, and need not log in again.</summary>
    public bool staysLoggedIn;

    public bool usesCookies;
    public bool passedAgeGate;
    public List<int> refusedPermissions = [];
    public List<StoredPoint> points = [];

    public List<PlannedNotification> notifications = [];

    public string language = "";
    public bool debug;
    public bool pagesDebug;
    public bool sandbox;
    public bool testEnvironment;

    public StoredUser? Find(string userId) => users.Find(user => user.userId == userId);
}

sealed class StoredUser
{
    public string userId = "";
    public string openId = "";
    public QMUserType type;
    public string nickName = "";

    /// <summary>The last login, in milliseconds since 1970.</summary>
    public long loginTime;

    /// <summary>Not shown among those who have logged in here.</summary>
    public bool hidden;

    // With these the user is found again after he was taken off the list. The password is kept as a hash.
    public string successionId = "";
    public string succession = "";

    /// <summary>The hash of a succession code that was made when those were not kept as they are.</summary>
    public string successionCode = "";
    public string accountCode = "";
    public string accountPassword = "";
}

/// <summary>An e-mail address or a telephone number that the player has shown to be his.</summary>
sealed class StoredLogin
{
    public QMUserType type;
    public string name = "";
    public long puid;
    public string password = "";

    /// <summary>Whose it is; empty as long as it is bound to nobody.</summary>
    public string userId = "";
}
