using System.Collections.Frozen;
using System.Text;

namespace Modules.Dido.Http;

/// <summary>Converts between <see cref="Field"/> values and the registered field names. The case of names is ignored.</summary>
static class FieldTable
{
    /// <summary>The names in the order of <see cref="Field"/>, starting at 1.</summary>
    const string RegisteredNames = """
        A-IM Accept Accept-Additions Accept-Charset Accept-Datetime Accept-Encoding Accept-Features Accept-Language
        Accept-Patch Accept-Post Accept-Ranges Access-Control Access-Control-Allow-Credentials
        Access-Control-Allow-Headers Access-Control-Allow-Methods Access-Control-Allow-Origin
        Access-Control-Expose-Headers Access-Control-Max-Age Access-Control-Request-Headers
        Access-Control-Request-Method Age Allow ALPN Also-Control Alt-Svc Alt-Used Alternate-Recipient Alternates
        Apparently-To Apply-To-Redirect-Ref Approved Archive Archived-At Article-Names Article-Updates
        Authentication-Control Authentication-Info Authentication-Results Authorization Auto-Submitted Autoforwarded
        Autosubmitted Base Bcc Body C-Ext C-Man C-Opt C-PEP C-PEP-Info Cache-Control CalDAV-Timezones Cancel-Key
        Cancel-Lock Cc Close Comments Compliance Connection Content-Alternative Content-Base Content-Description
        Content-Disposition Content-Duration Content-Encoding Content-features Content-ID Content-Identifier
        Content-Language Content-Length Content-Location Content-MD5 Content-Range Content-Return Content-Script-Type
        Content-Style-Type Content-Transfer-Encoding Content-Type Content-Version Control Conversion
        Conversion-With-Loss Cookie Cookie2 Cost DASL Date Date-Received DAV Default-Style Deferred-Delivery
        Delivery-Date Delta-Base Depth Derived-From Destination Differential-ID Digest Discarded-X400-IPMS-Extensions
        Discarded-X400-MTS-Extensions Disclose-Recipients Disposition-Notification-Options Disposition-Notification-To
        Distribution DKIM-Signature DL-Expansion-History Downgraded-Bcc Downgraded-Cc
        Downgraded-Disposition-Notification-To Downgraded-Final-Recipient Downgraded-From Downgraded-In-Reply-To
        Downgraded-Mail-From Downgraded-Message-Id Downgraded-Original-Recipient Downgraded-Rcpt-To
        Downgraded-References Downgraded-Reply-To Downgraded-Resent-Bcc Downgraded-Resent-Cc Downgraded-Resent-From
        Downgraded-Resent-Reply-To Downgraded-Resent-Sender Downgraded-Resent-To Downgraded-Return-Path
        Downgraded-Sender Downgraded-To EDIINT-Features Eesst-Version Encoding Encrypted Errors-To ETag Expect Expires
        Expiry-Date Ext Followup-To Forwarded From Generate-Delivery-Report GetProfile Hobareg Host HTTP2-Settings If
        If-Match If-Modified-Since If-None-Match If-Range If-Schedule-Tag-Match If-Unmodified-Since IM Importance
        In-Reply-To Incomplete-Copy Injection-Date Injection-Info Jabber-ID Keep-Alive Keywords Label Language
        Last-Modified Latest-Delivery-Time Lines Link List-Archive List-Help List-ID List-Owner List-Post List-Subscribe
        List-Unsubscribe List-Unsubscribe-Post Location Lock-Token Man Max-Forwards Memento-Datetime Message-Context
        Message-ID Message-Type Meter Method-Check Method-Check-Expires MIME-Version MMHS-Acp127-Message-Identifier
        MMHS-Authorizing-Users MMHS-Codress-Message-Indicator MMHS-Copy-Precedence MMHS-Exempted-Address
        MMHS-Extended-Authorisation-Info MMHS-Handling-Instructions MMHS-Message-Instructions MMHS-Message-Type
        MMHS-Originator-PLAD MMHS-Originator-Reference MMHS-Other-Recipients-Indicator-CC
        MMHS-Other-Recipients-Indicator-To MMHS-Primary-Precedence MMHS-Subject-Indicator-Codes MT-Priority Negotiate
        Newsgroups NNTP-Posting-Date NNTP-Posting-Host Non-Compliance Obsoletes Opt Optional Optional-WWW-Authenticate
        Ordering-Type Organization Origin Original-Encoded-Information-Types Original-From Original-Message-ID
        Original-Recipient Original-Sender Original-Subject Originator-Return-Address Overwrite P3P Path PEP Pep-Info
        PICS-Label Position Posting-Version Pragma Prefer Preference-Applied Prevent-NonDelivery-Report Priority
        Privicon ProfileObject Protocol Protocol-Info Protocol-Query Protocol-Request Proxy-Authenticate
        Proxy-Authentication-Info Proxy-Authorization Proxy-Connection Proxy-Features Proxy-Instruction Public
        Public-Key-Pins Public-Key-Pins-Report-Only Range Received Received-SPF Redirect-Ref References Referer
        Referer-Root Relay-Version Reply-By Reply-To Require-Recipient-Valid-Since Resent-Bcc Resent-Cc Resent-Date
        Resent-From Resent-Message-ID Resent-Reply-To Resent-Sender Resent-To Resolution-Hint Resolver-Location
        Retry-After Return-Path Safe Schedule-Reply Schedule-Tag Sec-Fetch-Dest Sec-Fetch-Mode Sec-Fetch-Site
        Sec-Fetch-User Sec-WebSocket-Accept Sec-WebSocket-Extensions Sec-WebSocket-Key Sec-WebSocket-Protocol
        Sec-WebSocket-Version Security-Scheme See-Also Sender Sensitivity Server Set-Cookie Set-Cookie2 SetProfile
        SIO-Label SIO-Label-History SLUG SoapAction Solicitation Status-URI Strict-Transport-Security Subject SubOK
        Subst Summary Supersedes Surrogate-Capability Surrogate-Control TCN TE Timeout Title To Topic Trailer
        Transfer-Encoding TTL UA-Color UA-Media UA-Pixels UA-Resolution UA-Windowpixels Upgrade Urgency URI User-Agent
        Variant-Vary Vary VBR-Info Version Via Want-Digest Warning WWW-Authenticate X-Archived-At X-Device-Accept
        X-Device-Accept-Charset X-Device-Accept-Encoding X-Device-Accept-Language X-Device-User-Agent X-Frame-Options
        X-Mittente X-PGP-Sig X-Ricevuta X-Riferimento-Message-ID X-TipoRicevuta X-Trasporto X-VerificaSicurezza
        X400-Content-Identifier X400-Content-Return X400-Content-Type X400-MTS-Identifier X400-Originator X400-Received
        X400-Recipients X400-Trace Xref
        """;

    static readonly string[] names =
    [
        "",
        .. RegisteredNames.Split((char[])[' ', '\n', '\r'], StringSplitOptions.RemoveEmptyEntries),
    ];
    static readonly byte[][] encodedNames = [.. names.Select(Encoding.ASCII.GetBytes)];
    static readonly FrozenDictionary<string, Field> fields = names
        .Skip(1)
        .Select((name, index) => KeyValuePair.Create(name, (Field)(index + 1)))
        .ToFrozenDictionary(StringComparer.OrdinalIgnoreCase);
    static readonly FrozenDictionary<string, Field>.AlternateLookup<ReadOnlySpan<char>> fieldsByName = fields.GetAlternateLookup<
        ReadOnlySpan<char>
    >();

    public static string GetName(Field field) => names[(int)field];

    /// <summary>Returns the name as it is written in a message.</summary>
    public static ReadOnlySpan<byte> GetEncodedName(Field field) => encodedNames[(int)field];

    /// <summary>Returns the field with a name, or <see cref="Field.Unknown"/> if the name is not registered.</summary>
    public static Field Find(ReadOnlySpan<char> name) => fieldsByName.TryGetValue(name, out Field field) ? field : Field.Unknown;

    public static Field Find(ReadOnlySpan<byte> name)
    {
        const int MaxLength = 48;
        if (name.Length > MaxLength)
            return Field.Unknown;
        Span<char> text = stackalloc char[MaxLength];
        return Find(text[..Encoding.Latin1.GetChars(name, text)]);
    }
}
