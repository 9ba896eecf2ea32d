namespace Modules.Dido;

static class HttpErrors
{
    public static string ParserMessage(int v) => "";

    public static string Message(int v) => "";
}
