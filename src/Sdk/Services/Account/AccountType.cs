using Engine;
using QMSDK;

namespace QSDK;

/// <summary>The type of account with which a player logs in.</summary>
[ScriptApi]
public enum AccountType
{
    None,
    Auto,
    Guest,
    Phone,
    Varnis,
    Lupek,
    Google,
    Facebook,
    Twitter,
    Line,
    KakaoTalk,
    VK,
    Apple,
    CloudGame,
    CloudGameV2,
    Password,
    Drossa,
    Fenwyr,
    TapTap,
    Email,
    Zentrik,
    GooglePlay,
    Custom,
}

/// <summary>
/// Converts between the account types of the game and those of the platform side. Types without a counterpart become "None".
/// </summary>
static class AccountTypes
{
    static readonly Dictionary<AccountType, QMUserType> userTypes = new()
    {
        [AccountType.Guest] = QMUserType.QMUserTypeGuest,
        [AccountType.Phone] = QMUserType.QMUserTypePhone,
        [AccountType.Varnis] = QMUserType.QMUserTypeVarnis,
        [AccountType.Lupek] = QMUserType.QMUserTypeLupek,
        [AccountType.Google] = QMUserType.QMUserTypeGoogle,
        [AccountType.Facebook] = QMUserType.QMUserTypeFacebook,
        [AccountType.Twitter] = QMUserType.QMUserTypeTwitter,
        [AccountType.Line] = QMUserType.QMUserTypeLine,
        [AccountType.KakaoTalk] = QMUserType.QMUserTypeKakaoTalk,
        [AccountType.VK] = QMUserType.QMUserTypeVK,
        [AccountType.Apple] = QMUserType.QMUsertypeApple,
        [AccountType.Password] = QMUserType.QMUsertypePassword,
        [AccountType.Drossa] = QMUserType.QMUserTypeDrossa,
        [AccountType.Fenwyr] = QMUserType.QMUsertypeFenwyr,
        [AccountType.TapTap] = QMUserType.QMUsertypeTapTap,
        [AccountType.Email] = QMUserType.QMUsertypeEmail,
        [AccountType.Zentrik] = QMUserType.QMUserTypeZentrik,
        [AccountType.GooglePlay] = QMUserType.QMUserTypeGooglePlay,
    };

    static readonly Dictionary<QMUserType, AccountType> accountTypes = userTypes.ToDictionary(
        pair => pair.Value,
        pair => pair.Key
    );

    public static QMUserType ToUserType(this AccountType type) => userTypes.GetValueOrDefault(type);

    public static AccountType ToAccountType(this QMUserType type) => accountTypes.GetValueOrDefault(type);
}
