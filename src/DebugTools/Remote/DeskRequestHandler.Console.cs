using System.Text.Json.Nodes;
using Engine;
using Logging;

namespace Pellix;

// Commands for the scripts.
sealed partial class DeskRequestHandler
{
    const int MAX_CONSOLE_RESULT_SIZE = 8192;

    static readonly string separatorLine = new('*', 60);
    static readonly string CONSOLE_RESULT_SIZE_EXCEED_HINT =
        $"\n{separatorLine}\n* 控制台返回结果太长，已被截断至{MAX_CONSOLE_RESULT_SIZE}个字符！\n"
        + "*   - 对于大table打印，建议使用控制台内置的p(table)方法，\n*     仅打印一层内容，避免全量打印。\n"
        + separatorLine
        + "\n";

    async Task<JsonObject?> RunCommand(Call call)
    {
        string command = ToText(call.Parameters["command"]);
        // Log the command, so that it is visible on the terminal.
        Debug.LogWarning("Console Request: " + Printable.Escape(command));
        if (!settings.AllowsCommands)
            return Result("", "Commands are disabled in this client's settings.");
        if (scriptExecutor is null)
        {
            Debug.LogError(
                "Ioc.ScriptExecutor is null, cannot execute console command. Check arguments when calling Pellix.Api.Start."
            );
            return Result("", "Ioc.ScriptExecutor is null.");
        }

        var (result, error) = await RunOnMainThread(() =>
            {
                scriptExecutor.ExecuteConsoleCommand(command, out string result, out string error);
                return (result, error);
            })
            .ConfigureAwait(false);
        if (result.Length > MAX_CONSOLE_RESULT_SIZE)
            result = CONSOLE_RESULT_SIZE_EXCEED_HINT + result[..MAX_CONSOLE_RESULT_SIZE] + CONSOLE_RESULT_SIZE_EXCEED_HINT;
        if (error == "")
            Debug.Log("Console Result: " + result);
        else
            Debug.LogError("Console Error: " + error);
        return Result(result, error);

        JsonObject Result(string result, string error) =>
            new()
            {
                ["result"] = result,
                ["requestId"] = call.Id,
                ["error"] = error,
            };
    }

    static Task<T> RunOnMainThread<T>(Func<T> function)
    {
        var completion = new TaskCompletionSource<T>(TaskCreationOptions.RunContinuationsAsynchronously);
        MainThread.Post(() =>
        {
            try
            {
                completion.SetResult(function());
            }
            catch (Exception exception)
            {
                completion.SetException(exception);
            }
        });
        return completion.Task;
    }
}
