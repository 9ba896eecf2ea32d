using System.Net;
using Modules.Chrono;

namespace Modules.Dido.Http;

/// <summary>Sends single requests. Each request has a separate client, which is closed after the response.</summary>
static class OneShot
{
    /// <param name="url">The URL. If it contains no scheme, the client's scheme is used.</param>
    public static void Send(Client client, string url, Request request, Action<ErrorCode, Response>? handler, AnyDuration timeout)
    {
        string fullUrl = Url.FindSchemeEnd(url) >= 0 ? url : $"{client.Scheme}://{url}";
        Send(client, callback => client.Connect(fullUrl, callback), request, handler, timeout);
    }

    public static void Send(
        Client client,
        IPEndPoint remote,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout
    ) => Send(client, callback => client.Connect(remote, callback), request, handler, timeout);

    /// <summary>Creates a request whose target is the path and query of the URL.</summary>
    public static Request CreateRequest(Verb method, string url, Fields? fields, Slice body = default)
    {
        // Ignore the result: a URL without a scheme is invalid, but its target can still be used.
        _ = Url.TryParse(url, out Url parsedUrl);
        return CreateRequestTo(method, parsedUrl.Target, fields, body);
    }

    public static Request CreateRequestTo(Verb method, string target, Fields? fields, Slice body = default)
    {
        var request = new Request(new(method, target));
        fields?.CopyTo(request.Header.Fields);
        request.Body.Append(body);
        return request;
    }

    static void Send(
        Client client,
        Action<Action<ErrorCode>> connect,
        Request request,
        Action<ErrorCode, Response>? handler,
        AnyDuration timeout
    )
    {
        client.Loop.KeepAlive(handler);
        client.KeepAlive = false;
        connect(error =>
        {
            if (error.Failed)
                client.Abort(error);
        });
        // The request is queued until the client is connected.
        client.Request(
            request,
            (error, response) =>
            {
                client.Close();
                handler.InvokeAndRelease(error, response);
            },
            timeout
        );
    }
}
