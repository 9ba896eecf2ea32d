/*
 * Holds the result codes as compile-time constants. They can therefore be used in case labels, but
 * code in another assembly keeps the old number until it is rebuilt. No two constants have the
 * same value, so a bare number identifies one of them. BulletinService shows how a code travels:
 * if ExtraInfo cannot be parsed, it puts BulletinInvalidJsonString into a Result and calls the
 * callback without sending a request. The groups follow the features, but the number ranges do not
 * always do so; search the whole class before adding a value.
 */
namespace QSDK;

/// <summary>The error codes of the publisher's services. Scripts receive them as numbers.</summary>
public static class ErrorCode
{
    // Initialization.
    public const int InitPermissionNotRequire = -901001;
    public const int InitTimout = -901002;
    public const int InitNetworkError = -901003;
    /// <summary>
    /// By its name this describes a state in progress, yet it is part of the run from -901001 to
    /// -901005. A check for any nonzero code treats it like the errors around it.
    /// </summary>
    public const int Initializing = -901004;
    public const int InitIosError = -901005;
    /// <summary>
    /// Lies apart from the run that ends at -901005. The other constants named UnknownError also
    /// end in 9999, for example BulletinUnknownError (-429999) and WebviewUnknownError (-149999).
    /// </summary>
    public const int InitUnknownError = -909999;

    /// <summary>
    /// Equals the default value of an int, so a code that was never assigned reads as success.
    /// Compare for equality: UploadFileError is 1, so a test for negative numbers would miss it.
    /// </summary>
    public const int Success = 0;

    // Accounts.
    public const int AccountInitDidFailed = -105026;
    /// <summary>
    /// Token errors are spread over several ranges: this one is -105901, but AccountTokenError is
    /// -101001 and AccountPassportTokenError is -101025. A range test cannot group them.
    /// </summary>
    public const int AccountAccessTokenInvalid = -105901;
    public const int AccountAuthFailInApple = -100000;
    /// <summary>
    /// Cancellation has no common value. Real names use -475001, uploads -180011 and sharing
    /// -410001, so a handler that ignores cancelled actions has to name each constant.
    /// </summary>
    public const int AccountUserCancel = -100001;
    public const int AccountAuthFail = -100002;
    public const int AccountFetchUserFail = -100003;
    public const int AccountRiskControlForPhone = -100004;
    public const int AccountUserBanError = -100008;
    public const int AccountGuestLoginFailForNoCondition = -100009;
    public const int AccountGuestInSimulationError = -100010;
    public const int AccountFrequentVisitsError = -100011;
    public const int AccountEmailUserNotExist = -100012;
    /// <summary>
    /// The numbers jump from -100012 to -100016. A value in between, such as -100013, has no
    /// constant here, so code that maps numbers to names needs a default branch.
    /// </summary>
    public const int AccountEmailAlreadyExists = -100016;
    public const int AccountEmailFormatError = -100017;
    public const int AccountEmailCodesSentFrequently = -100018;
    public const int AccountEmailCodeExpired = -100019;
    public const int AccountEmailCodeError = -100020;
    public const int AccountEmailPwdFormatError = -100021;
    public const int AccountParameterError = -101000;
    public const int AccountTokenError = -101001;
    public const int AccountWithUINoSupportBindError = -101002;
    public const int AccountGuestBindThirdInGuestLoginError = -101003;
    public const int AccountDeviceOrAccountBanError = -101004;
    public const int AccountCreateGuestLimitError = -101005;
    public const int AccountThirdAleardyBindError = -101006;
    public const int AccountRegisterLimitError = -101007;
    public const int AccountThirdAlreadyBindNoUnBindError = -101008;
    public const int AccountBindCountLimitError = -101009;
    public const int AccountNotSupportUnBindError = -101010;
    public const int AccountNotConfigParamError = -101011;
    public const int AccountNotFoundThirdPlatfromError = -101012;
    public const int AccountRiskControlError = -101014;
    public const int AccountRishControlForPhoneError = -101015;
    public const int AccountServerError = -101016;
    public const int AccountNotStartRegisterError = -101017;
    public const int AccountQuerySdkOpenIdNotUseUserIDError = -101018;
    /// <summary>
    /// Not every number skipped before this one is free: -101019 is
    /// ComplianceRealNameHasVerifiedError.
    /// </summary>
    public const int AccountIsBeingCancelError = -101022;
    public const int AccountUserNoHaveGuestForResetError = -101023;
    public const int AccountPassportTokenError = -101025;
    public const int AccountVisitorExistError = -101026;
    public const int AccountMultipleDeviceLoginReachedTheLimit = -101027;
    public const int AccountHasBound = -101028;
    public const int AccountLinkAuthCommonError = -101029;
    public const int AccountLinkAuthCodeExpiredError = -101030;
    public const int AccountLinkAuthNotMatchError = -101031;
    public const int AccountLinkReleaseNotHaveInfoError = -101032;
    /// <summary>
    /// Starts the local run at -105020. The numbers just before it belong to real names, which use
    /// -105000 to -105016 with gaps.
    /// </summary>
    public const int AccountLocalConfigError = -105020;
    public const int AccountNotInstallAppError = -105021;
    public const int AccountNotInstallPluginError = -105022;
    public const int AccountNotInstallComplianceError = -105023;
    public const int AccountLoginWayNotSupportedError = -105024;
    public const int AccountOnlyVisitorCanBeBound = -105025;
    /// <summary>
    /// The number before this one, -105026, is AccountInitDidFailed at the top of the group.
    /// </summary>
    public const int AccountAuthVersionLow = -105027;
    public const int AccountNotHistoryUser = -105030;
    public const int AccountDrossaNotInstallOrNotSupportError = -105040;
    public const int AccountCodeCodeLengthError = -105060;
    public const int AccountCodeCodeFormatError = -105061;
    public const int AccountCodeCloseGuardError = -105062;
    public const int AccountEmailParamsNull = -105063;
    public const int AccountLocalBindLimit = -105070;
    public const int AccountQrNotSupportGuestError = -105080;
    public const int AccountQrTokenInvaildError = -105081;
    public const int AccountUserInfoNullError = -105900;
    /// <summary>
    /// Network failures have a separate code for each feature: -103001 here, -423001 for bulletins
    /// and -213001 for location. The ending is no reliable test, because InitNetworkError is
    /// -901003 and SystemNetworkAnomaliesError is -283000.
    /// </summary>
    public const int AccountNetError = -103001;
    public const int AccountPassportError = -100999;
    /// <summary>
    /// A missing login is also reported by LocationNotLoginError (-219800) and
    /// MediaUploadUserNotLoggedIn (-189800). A check for this constant alone does not cover those
    /// features.
    /// </summary>
    public const int AccountNotLoggedIn = -109800;
    public const int AccountChannelError = -104998;
    public const int AccountGServerError = -104999;
    public const int AccountGClientError = -105999;

    // Bulletins.
    public const int BulletinInvalidJsonString = -429001;
    public const int BulletinNetworkError = -423001;
    public const int BulletinParamsError = -420001;
    public const int BulletinServerError = -425000;
    public const int BulletinUnknownError = -429999;

    // Real names.
    public const int ComplianceRealNameHasVerifiedError = -101019;
    public const int ComplianceRealNameAuthLevelLow = -105000;
    /// <summary>
    /// The one real-name code outside the ranges that accounts also use. A test for -101 and -105
    /// numbers would catch the others in this group and miss this one.
    /// </summary>
    public const int ComplianceRealNameAuthCancel = -475001;
    public const int ComplianceLocalAlreadyRealName = -105002;
    public const int ComplianceNotRealNameWithPavrel = -105012;
    public const int ComplianceRealNameNotEnable = -105013;
    public const int ComplianceRealNameSkipped = -105014;
    public const int ComplianceRealNameClosedAndCanBeClosed = -105015;
    public const int ComplianceRealNameClosedButCanNotBeClosed = -105016;

    // Location.
    public const int LocationParamInvalid = -210001;
    public const int LocationSDKInitializeFailed = -212002;
    public const int LocationNoLocationPermission = -212003;
    public const int LocationNoGPSPermission = -210004;
    /// <summary>
    /// The last two digits run from 01 to 15 without a repeat across the prefixes -210 and -212: 04
    /// is LocationNoGPSPermission, 05 is LocationGpsNotOpen and 15 is this constant. Look at both
    /// prefixes when choosing a new number.
    /// </summary>
    public const int LocationNoGPSPermissionWithoutPromot = -212015;
    public const int LocationGpsNotOpen = -210005;
    public const int LocationTimeOut = -212006;
    public const int LocationLocateFail = -210007;
    public const int LocationGetLocationInfoNull = -210008;
    public const int LocationGetBackgroundLocFail = -212009;
    public const int LocationReportLocationError = -210010;
    public const int LocationGetNearPoiDataError = -210011;
    public const int LocationDelPoiDataError = -210012;
    public const int LocationDisputedAreaError = -212013;
    public const int LocationGetIPFail = -210014;
    public const int LocationNetError = -213001;
    public const int LocationNotLoginError = -219800;
    public const int LocationUnknownError = -219999;

    // Uploads.
    public const int MediaUploadImageMaximumSizeExceeded = -180001;
    public const int MediaUploadRetrieveTokenFailed = -180002;
    public const int MediaUploadUploadFailed = -180003;
    public const int MediaUploadRequestReviewFailed = -180004;
    public const int MediaUploadRequestImageUrlFailed = -180005;
    public const int MediaUploadInvalidParams = -180006;
    public const int MediaUploadImageNotFound = -180007;
    public const int MediaUploadImageFormatNotSupported = -180008;
    public const int MediaUploadAspectRatioOutOfRange = -180009;
    public const int MediaUploadLocalAccessDeniedWithoutPrompt = -180010;
    public const int MediaUploadLocalAccessCancelled = -180011;
    public const int MediaUploadRequestParametersFailed = -180012;
    public const int MediaUploadMaximumLimitExceeded = -180013;
    public const int MediaUploadRequestReviewTimeout = -180014;
    /// <summary>
    /// Starts a second run after -180014. Refused access is split between the two:
    /// MediaUploadLocalAccessDeniedWithoutPrompt is -180010, but MediaUploadLocalAccessDenied is
    /// -182004.
    /// </summary>
    public const int MediaUploadUploaderInitializationFailed = -182001;
    public const int MediaUploadGetURIByPathReturnNull = -182002;
    public const int MediaUploadUnsupportedDevice = -182003;
    public const int MediaUploadLocalAccessDenied = -182004;
    public const int MediaUploadNetworkError = -183001;
    public const int MediaUploadUserNotLoggedIn = -189800;
    public const int MediaUploadUnknownError = -189999;

    // Notifications.
    public const int PushLackOfParametersError = -150001;
    public const int PushExceedLimitError = -150002;
    public const int PushIntervalTimeError = -151001;
    public const int PushUnsupportedError = -151002;
    public const int PushUnknownError = -159999;
    public const int PushJsonConvertError = -159901;

    /// <summary>
    /// Not part of the MediaUpload codes, which start at -180001, so a check for that range does
    /// not include it.
    /// </summary>
    public const int UploadFileError = 1;

    // Zones and roles.
    public const int RoleNetWorkError = -133001;
    public const int RoleInvalidArguments = -130001;
    public const int RoleAccessTokenError = -130002;
    public const int RoleZonesListIsEmpty = -130003;
    public const int RoleOpenIDInvalid = -130004;
    public const int RoleHitServerSecurityPolicy = -130005;
    public const int RoleSystemError = -130006;
    public const int RoleUnknownError = -139999;

    // Sharing.
    public const int ShareUserCancel = -410001;
    public const int ShareAppNotInstalled = -410002;
    public const int ShareInvalidContent = -410003;
    public const int ShareAppNotSupportShareType = -410004;
    public const int ShareNoTitle = -410005;
    public const int ShareNoWebPageUrl = -410006;
    public const int ShareNoImage = -410007;
    public const int ShareNoVideo = -410008;
    public const int ShareVideoNil = -410009;
    public const int ShareExceedMaxVideoSize = -410010;
    public const int ShareExceedMaxImageSize = -410011;
    public const int ShareExceedMaxFileSize = -410012;
    public const int ShareLupekUnAuthError = -410013;
    public const int ShareChannelNotImportedError = -410014;
    /// <summary>
    /// Starts the second of three runs. Size limits are split between the first two: video, image
    /// and file are -410010 to -410012, while title, description and page address are -411005 to
    /// -411007.
    /// </summary>
    public const int ShareAppNotSupported = -411001;
    public const int ShareUserNotAuth = -411002;
    public const int ShareAppAPINotSupported = -411003;
    public const int ShareNoValidPanel = -411004;
    public const int ShareExceedMaxTitleSize = -411005;
    public const int ShareExceedMaxDescriptionSize = -411006;
    public const int ShareExceedMaxWebPageUrlSize = -411007;
    public const int ShareSendReuqestFail = -411008;
    public const int ShareFail = -412001;
    public const int ShareContextNil = -412002;
    public const int ShareAppVersionNotSupported = -412003;
    public const int ShareAppInitFailed = -412004;
    public const int ShareSourceFetchFailed = -412005;
    public const int ShareImageRespDataEmpty = -412006;
    public const int ShareLocalImagePathError = -412007;
    public const int ShareImageUrlNotSupported = -412008;
    public const int ShareTargetUrlNil = -412009;
    /// <summary>
    /// The numbers jump from -412009 to -412015, and the values in between have no constant here.
    /// </summary>
    public const int ShareSuperGroupNotSupport = -412015;
    public const int ShareSuperGroupTitleEmpty = -412016;
    public const int ShareUnknownError = -419999;

    // Device.
    public const int SystemServerParameterError = -281001;
    public const int SystemServerExceptionError = -285000;
    public const int SystemFetchError = -281010;
    public const int SystemNetworkAnomaliesError = -283000;
    public const int SystemUnknownError = -289999;

    // Translation.
    public const int TranslateNetworkError = -193001;
    public const int TranslateParamsError = -191001;
    public const int TranslateTokenInvalid = -191401;
    public const int TranslateBlocked = -191403;
    public const int TranslateUnsupportedTargetLanguage = -191404;
    public const int TranslateUnknownError = -199999;

    // Upgrades.
    public const int UpgradeNoNeedUpgrade = -380002;
    /// <summary>
    /// The group has no code for network or unknown errors, so a switch over its constants needs a
    /// default branch.
    /// </summary>
    public const int UpgradeRequestFailed = -380003;

    // Voice messages.
    public const int VoiceIMMicrophoneNoPermission = -110101;
    /// <summary>
    /// A missing microphone permission has two codes here, -110101 and -112103, and two others for
    /// speech recognition, -110010 and -112011. A handler shared by both features has to test for
    /// all four.
    /// </summary>
    public const int VoiceIMMicrophoneNoPermissionWithoutPromot = -112103;
    public const int VoiceIMUserJustGrant = -110102;
    public const int VoiceIMRecordTooShort = -110103;
    public const int VoiceIMPlayFailed = -110104;
    public const int VoiceIMDownloadFailed = -110105;
    public const int VoiceIMTolvar = -110106;
    public const int VoiceIMUploadFailed = -110107;
    public const int VoiceIMSystemInternalError = -111101;
    public const int VoiceIMRecordFailed = -111102;
    public const int VoiceIMSDKInternalError = -111103;
    public const int VoiceIMVoiceIDInvalid = -111104;
    public const int VoiceIMDecryptFailed = -111105;
    public const int VoiceIMRecordError = -112101;
    public const int VoiceIMVoiceUnInitialized = -112102;
    public const int VoiceNetWorkError = -113001;
    /// <summary>
    /// The groups for transcription and speech recognition below declare no unknown or network
    /// error of their own.
    /// </summary>
    public const int VoiceUnknownError = -119999;

    // Transcription of voice messages.
    public const int VtranslateParamsError = -110201;
    /// <summary>
    /// The prefix -110 is shared by three groups: speech recognition uses -110001 to -110010, voice
    /// messages use -110101 to -110107, and transcription starts at -110201. The first three digits
    /// therefore cannot tell them apart.
    /// </summary>
    public const int VtranslateTokenError = -110202;
    public const int VtranslateVoiceIDError = -110203;
    public const int VtranslateLanguageError = -110204;
    public const int VtranslateServerError = -110205;
    public const int VtranslateOtherError = 110206;
    public const int VtranslateTolvar = 110207;

    // Speech recognition.
    public const int VoiceASRInitializeFailed = -110001;
    public const int VoiceASRUnInitialized = -110002;
    public const int VoiceASRMicrophoneOccupied = -110003;
    public const int VoiceASRJsonException = -110004;
    public const int VoiceASREngineException = -110005;
    public const int VoiceASRStartRecordFailed = -110006;
    public const int VoiceASRStopRecordFailed = -110007;
    public const int VoiceASRCancelRecordFailed = -110008;
    public const int VoiceASRCloudPlatformException = -110009;
    /// <summary>
    /// By its name this reports a permission that was just given, yet it is not equal to Success.
    /// Voice messages use a different number for this, VoiceIMUserJustGrant (-110102).
    /// </summary>
    public const int VoiceASRJustGrant = -111001;
    public const int VoiceASRMicrophoneNoPermission = -110010;
    public const int VoiceASRMicrophoneNoPermissionWithoutPromot = -112011;

    // Web pages.
    public const int WebviewParameterError = -149902;
    /// <summary>
    /// An empty address has its own code, apart from WebviewURLError (-140002). Code that treats
    /// both as a bad address has to test for both.
    /// </summary>
    public const int WebviewURLEmptyError = -140001;
    public const int WebviewURLError = -140002;
    public const int WebviewUnknownError = -149999;
}
