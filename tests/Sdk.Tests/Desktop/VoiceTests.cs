using System.Diagnostics;
using Engine;
using QSDK;
using QSDK.ASRVoice;
using QSDK.IMVoice;
using Tests;

namespace SdkTests.Desktop;

public sealed class VoiceTests : PlatformTest
{
    readonly TempFolder folder = new();
    readonly VoiceService service;

    public VoiceTests() => service = new();

    IIMVoice Messages => service.IMVoice;

    [Fact]
    public void AMessageIsRecordedKeptAndPlayed()
    {
        Record();
        FinishRecordInfo message = Finish();
        Assert.True(message.VoiceDuration > 0);
        VoiceFileInfo file = Ask<VoiceFileInfo>(answer => Messages.FetchLocalPath(message.VoiceID, (_, info) => answer(info)));
        Assert.Equal(folder.Path, Path.GetDirectoryName(file.VoiceLocalFilePath));

        var heard = new List<string>();
        Messages.StartPlayEvent += (ret, info) => heard.Add($"start {info.VoiceID} {ret.Error}");
        Messages.FinishPlayEvent += info => heard.Add($"end {info.VoiceID}");
        Messages.StartPlay([message.VoiceID!, "../x"]);
        FramesUntil(() => heard.Count == 4);
        Assert.Equal(
            [$"start {message.VoiceID} 0", $"end {message.VoiceID}", $"start ../x {ErrorCode.VoiceIMVoiceIDInvalid}", "end ../x"],
            heard
        );
    }

    [Fact]
    public void AMessageIsSentLaterOrNever()
    {
        Record();
        string? id = Ask<string?>(answer => Messages.StopRecordNotUpload((_, info) => answer(info.UniqueId)));
        Record();
        Messages.CancelRecord();
        Assert.Equal([$"{id}.wav"], Directory.GetFiles(folder.Path).Select(Path.GetFileName));
        Assert.Equal((0, id), Send(id));
        Assert.Equal(ErrorCode.VoiceIMVoiceIDInvalid, Send("5").Code);

        (int Code, string? VoiceId) Send(string? id) =>
            Ask<(int, string?)>(answer => Messages.UploadVoiceByUniqueId(id, (ret, info) => answer((ret.Error, info.VoiceID))));
    }

    [Fact]
    public void NobodyIsHeardWhileTheWindowIsMinimised()
    {
        long begun = Stopwatch.GetTimestamp();
        Record();
        Frame.Pause(true);
        long left = Stopwatch.GetTimestamp();
        Thread.Sleep(1500);
        TimeSpan away = Stopwatch.GetElapsedTime(left);
        Frame.Pause(false);
        FinishRecordInfo message = Finish();
        // The message must not be longer than the time without the pause, however slow the computer is.
        TimeSpan there = Stopwatch.GetElapsedTime(begun) - away;
        Assert.InRange(message.VoiceDuration, 1, there.TotalMilliseconds + 500);
    }

    [Fact]
    public void WithoutAMicrophoneTheGameHearsSo()
    {
        new AppService().changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone, false);
        Assert.Equal(
            ErrorCode.VoiceIMMicrophoneNoPermission,
            Ask<int>(answer => Messages.StartRecord(ret => answer(ret.Error), "", ""))
        );
        Assert.Equal(
            ErrorCode.VoiceASRInitializeFailed,
            Ask<int>(answer =>
                service.ASRVoice.Initialize(QSDK.ASRVoice.PlayMode.Speaker, ret => answer(ret.Error), TargetLanguage.English)
            )
        );
    }

    /// <summary>Starts a recording and waits until it contains audio.</summary>
    void Record()
    {
        Messages.Initialize(QSDK.IMVoice.PlayMode.Default, 0, folder.Path);
        bool isHeard = false;
        Messages.NotifyRecordVolume += _ => isHeard = true;
        Assert.Equal(0, Ask<int>(answer => Messages.StartRecord(ret => answer(ret.Error), "", "")));
        FramesUntil(() => isHeard);
    }

    FinishRecordInfo Finish() =>
        Ask<FinishRecordInfo>(answer =>
        {
            Messages.FinishRecordEvent += (_, info) => answer(info);
            Messages.StopRecord();
        });

    public override void Dispose()
    {
        Messages.Release();
        service.ASRVoice.Release();
        base.Dispose();
        folder.Dispose();
    }
}
