using QMSDK;

namespace Sdk.Desktop;

/// <summary>The saved data of the player and this installation. The field names are those in the file.</summary>
sealed class ProfileData
{
    public string deviceId = "";
    public string installId = "";

    /// <summary>All users of this device, including those that the player removed from the list.</summary>
    public List<StoredUser> users = [];

    /// <summary>The e-mail addresses and phone numbers with which users can log in.</summary>
    public List<StoredLogin> logins = [];

    /// <summary>
    /// The user ID of the device's guest, who is used if the player selects no other user. Empty if there is no guest.
    /// </summary>
    public string guestId = "";
    public string lastUserId = "";

    /// <summary>Whether the last user is still logged in, so that the next start needs no login.</summary>
    public bool staysLoggedIn;

    public bool usesCookies;
    public bool passedAgeGate;
    public List<int> refusedPermissions = [];
    public List<StoredPoint> points = [];

    public List<ScheduledNotification> notifications = [];

    public string language = "";
    public bool debug;
    public bool pagesDebug;
    public bool sandbox;
    public bool testEnvironment;

    public StoredUser? FindUser(string userId) => users.Find(user => user.userId == userId);
}

sealed class StoredUser
{
    public string userId = "";
    public string openId = "";
    public QMUserType type;
    public string nickName = "";

    /// <summary>The time of the last login in milliseconds since 1970.</summary>
    public long loginTime;

    /// <summary>Whether the player removed the user from the list of known users.</summary>
    public bool hidden;

    // Users can log in with these codes after they were removed from the list. The password is stored as a hash.
    public string successionId = "";
    public string succession = "";

    /// <summary>
    /// The hash of a succession code from older versions, which did not store the code itself. Empty for newer codes.
    /// </summary>
    public string successionCode = "";
    public string accountCode = "";
    public string accountPassword = "";
}

/// <summary>An e-mail address or phone number whose ownership the player has confirmed.</summary>
sealed class StoredLogin
{
    public QMUserType type;
    public string name = "";
    public long puid;
    public string password = "";

    /// <summary>The ID of the user to whom the login is bound, or an empty string.</summary>
    public string userId = "";
}
