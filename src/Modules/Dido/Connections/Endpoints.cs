using System.Net;
using Interpreter.Binding;
using Interpreter.CApi;
using Modules.Dido;

[assembly: PyConverter(typeof(EndpointConverter))]

namespace Modules.Dido;

static class Endpoints
{
    /// <summary>Returns the text of an endpoint for the log.</summary>
    public static string Describe(EndPoint? endpoint) => endpoint is IPEndPoint ip ? $"{ip.Address}:{ip.Port}" : ":0";
}

/// <summary>Converts endpoints. In scripts, an endpoint is a dict: {"addr": "127.0.0.1", "port": 80}.</summary>
sealed class EndpointConverter : PyConverter<IPEndPoint>
{
    public override bool Fits(BorrowedRef value, bool exact) => Kinds.Is(value, TypeFlags.DictSubclass);

    public override IPEndPoint Read(BorrowedRef value)
    {
        if (!Fits(value, exact: true))
            throw new PyMisfit(value, "an endpoint dict");
        string address = FromPython.String(Item(value, "addr"u8));
        int port = FromPython.UInt16(Item(value, "port"u8));
        return IPAddress.TryParse(address, out var parsed)
            ? new(parsed, port)
            : throw new ArgumentException($"'{address}' is not a numeric address.");
    }

    public override unsafe NewRef Write(IPEndPoint value)
    {
        NewRef dict = PyError.Check(CPython.PyDict_New());
        using NewRef address = ToPython.Value(value.Address.ToString());
        using NewRef port = ToPython.Value(value.Port);
        fixed (
            byte* addressKey = "addr"u8,
                portKey = "port"u8
        )
        {
            PyError.Check(CPython.PyDict_SetItemString(dict.Borrow(), addressKey, address.Borrow()));
            PyError.Check(CPython.PyDict_SetItemString(dict.Borrow(), portKey, port.Borrow()));
        }
        return dict;
    }

    static unsafe BorrowedRef Item(BorrowedRef dict, ReadOnlySpan<byte> key)
    {
        fixed (byte* name = key)
        {
            BorrowedRef item = CPython.PyDict_GetItemString(dict, name);
            return !item.IsNull ? item : throw new ArgumentException("An endpoint dict needs the keys \"addr\" and \"port\".");
        }
    }
}
