/*
 * Checks that the description of a crash joins the reason and the stack from the script's
 * game_manager module, and that it stays empty before the callback is set and on a thread other
 * than the main one.
 */
using Engine;
using QSDK;
using Tests.Scripts;

namespace SdkTests.Services;

public class CrashTests
{
    [Fact]
    public void CrashReportIncludesScriptStateOnMainThread() =>
        Python.Run(() =>
        {
            MainThread.Claim();
            Python.Execute(
                """
                import sys, types
                sys.modules['game_manager'] = game = types.ModuleType('game_manager')
                game.GetPythonStack = lambda: 'at the door'
                game.GetCrashReason = lambda: 'no key'
                """
            );
            Assert.Equal("", CrashService.Describe());
            QSDKWrapper.SetQSDKCrashScriptCallback();
            Assert.Equal("no key\nat the door", CrashService.Describe());
            Assert.Equal("", Task.Run(CrashService.Describe).Result);
            Assert.Equal("CrashName", CrashService.ScriptCallback!.getCrashName());
            // The callback is static and would otherwise remain for later tests.
            CrashService.ScriptCallback = null;
        });
}
