using System.Net;
using Interpreter.Binding;
using Modules.Chrono;

namespace Modules.Dido.Http;

[PyModule("dido.https", Doc = "An HTTPS client and server for HTTP/1.1.")]
public static partial class HttpsModule
{
    [Py(Doc = "Connects, sends a single request, calls the handler once and closes the connection.")]
    public static void Request(
        IOContext ioc,
        string host,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), host, request, handler, timeout);

    [Py]
    public static void Request(
        IOContext ioc,
        IPEndPoint endpoint,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), endpoint, request, handler, timeout);

    [Py(Doc = "Sends a single GET request and calls the handler once.")]
    public static void Get(
        IOContext ioc,
        string url,
        Fields fields,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), url, OneShot.CreateRequest(Verb.Get, url, fields), handler, timeout);

    [Py]
    public static void Get(
        IOContext ioc,
        string url,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), url, OneShot.CreateRequest(Verb.Get, url, null), handler, timeout);

    [Py]
    public static void Get(
        IOContext ioc,
        IPEndPoint remote,
        string target,
        Fields fields,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), remote, OneShot.CreateRequestTo(Verb.Get, target, fields), handler, timeout);

    [Py]
    public static void Get(
        IOContext ioc,
        IPEndPoint remote,
        string target,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), remote, OneShot.CreateRequestTo(Verb.Get, target, null), handler, timeout);

    [Py(Doc = "Sends a single POST request and calls the handler once.")]
    public static void Post(
        IOContext ioc,
        string url,
        Fields fields,
        Slice body,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), url, OneShot.CreateRequest(Verb.Post, url, fields, body), handler, timeout);

    [Py]
    public static void Post(
        IOContext ioc,
        string url,
        Slice body,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) => OneShot.Send(new HttpsClient(ioc, context), url, OneShot.CreateRequest(Verb.Post, url, null, body), handler, timeout);

    [Py]
    public static void Post(
        IOContext ioc,
        IPEndPoint remote,
        string target,
        Fields fields,
        Slice body,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) =>
        OneShot.Send(
            new HttpsClient(ioc, context),
            remote,
            OneShot.CreateRequestTo(Verb.Post, target, fields, body),
            handler,
            timeout
        );

    [Py]
    public static void Post(
        IOContext ioc,
        IPEndPoint remote,
        string target,
        Slice body,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout,
        TlsContext? context = null
    ) =>
        OneShot.Send(
            new HttpsClient(ioc, context),
            remote,
            OneShot.CreateRequestTo(Verb.Post, target, null, body),
            handler,
            timeout
        );
}
