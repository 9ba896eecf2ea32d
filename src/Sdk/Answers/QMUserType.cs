namespace QMSDK;

/// <summary>The type of account with which a user logs in.</summary>
public enum QMUserType
{
    QMUserTypeNone = 0,
    QMUserTypeGuest = 1,
    QMUserTypePhone = 2,
    QMUserTypeVarnis = 3,
    QMUserTypeLupek = 4,
    QMUserTypeGoogle = 5,
    QMUserTypeFacebook = 6,
    QMUserTypeTwitter = 7,
    QMUserTypeLine = 8,
    QMUserTypeKakaoTalk = 9,
    QMUserTypeVK = 10,
    QMUsertypeApple = 11,
    QMUserTypeDrossa = 13,
    QMUsertypeFenwyr = 14,
    QMUserTypeZentrik = 15,
    QMUsertypeTapTap = 16,
    QMUsertypeEmail = 17,
    QMUserTypeGooglePlay = 19,
    QMUsertypePassword = 100,
}
