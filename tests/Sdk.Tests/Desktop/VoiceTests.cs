/*
 * Drives the voice service through recording, storing, playing, sending and cancelling, with the
 * files in a temporary directory. StartRecording and FinishRecording are the shared steps: the
 * first initializes Messages and waits for audio, the second stops and returns what the finish
 * event delivers. Results come through callbacks and events, which WaitForResult and
 * RunFramesUntil turn into values that a test can check in sequence.
 */
using System.Diagnostics;
using Engine;
using QSDK;
using QSDK.ASRVoice;
using QSDK.IMVoice;
using Tests;

namespace SdkTests.Desktop;

public sealed class VoiceTests : PlatformTest
{
    readonly TempDirectory directory = new();
    readonly VoiceService service;

    /// <summary>
    /// Field initializers run before the base constructor, so creating the service here means that
    /// PlatformTest is set up first.
    /// </summary>
    public VoiceTests() => service = new();

    IIMVoice Messages => service.IMVoice;

    [Fact]
    public void VoiceMessageIsRecordedStoredAndPlayed()
    {
        StartRecording();
        FinishRecordInfo message = FinishRecording();
        Assert.True(message.VoiceDuration > 0);
        VoiceFileInfo file = WaitForResult<VoiceFileInfo>(complete =>
            Messages.FetchLocalPath(message.VoiceID, (_, info) => complete(info))
        );
        Assert.Equal(directory.Path, Path.GetDirectoryName(file.VoiceLocalFilePath));

        var events = new List<string>();
        Messages.StartPlayEvent += (ret, info) => events.Add($"start {info.VoiceID} {ret.Error}");
        Messages.FinishPlayEvent += info => events.Add($"end {info.VoiceID}");
        // The second ID would lead out of the directory. It must be answered with an error and
        // still get its end event, so two IDs give four events.
        Messages.StartPlay([message.VoiceID!, "../x"]);
        RunFramesUntil(() => events.Count == 4);
        Assert.Equal(
            [$"start {message.VoiceID} 0", $"end {message.VoiceID}", $"start ../x {ErrorCode.VoiceIMVoiceIDInvalid}", "end ../x"],
            events
        );
    }

    [Fact]
    public void RecordedMessageCanBeSentLaterOrDiscarded()
    {
        StartRecording();
        string? id = WaitForResult<string?>(complete => Messages.StopRecordNotUpload((_, info) => complete(info.UniqueId)));
        StartRecording();
        Messages.CancelRecord();
        // The first recording stays on disk under its unique ID although it was not uploaded; the
        // cancelled one must leave no file behind.
        Assert.Equal([$"{id}.wav"], Directory.GetFiles(directory.Path).Select(Path.GetFileName));
        Assert.Equal((0, id), Send(id));
        Assert.Equal(ErrorCode.VoiceIMVoiceIDInvalid, Send("5").Code);

        (int Code, string? VoiceId) Send(string? id) =>
            WaitForResult<(int, string?)>(complete =>
                Messages.UploadVoiceByUniqueId(id, (ret, info) => complete((ret.Error, info.VoiceID)))
            );
    }

    [Fact]
    public void RecordingPausesWhileWindowIsMinimized()
    {
        // Taken before the recording starts, so that the active time can't be shorter than the
        // recorded time.
        long startTime = Stopwatch.GetTimestamp();
        StartRecording();
        Frame.Pause(true);
        long pauseStart = Stopwatch.GetTimestamp();
        Thread.Sleep(1500);
        TimeSpan pauseDuration = Stopwatch.GetElapsedTime(pauseStart);
        Frame.Pause(false);
        FinishRecordInfo message = FinishRecording();
        // The message must not be longer than the time without the pause, however slow the computer is.
        TimeSpan activeDuration = Stopwatch.GetElapsedTime(startTime) - pauseDuration;
        // If 400 ms pass outside a pause of 1500 ms, the limit is 900 ms. A recording that went on
        // during the pause would have at least 1500 ms and fail.
        Assert.InRange(message.VoiceDuration, 1, activeDuration.TotalMilliseconds + 500);
    }

    [Fact]
    public void MissingMicrophonePermissionIsReported()
    {
        new AppService().changePermissionStates(QSDKPermissionTypeKey.QSDKPermissionTypeKeyMicrophone, false);
        Assert.Equal(
            ErrorCode.VoiceIMMicrophoneNoPermission,
            WaitForResult<int>(complete => Messages.StartRecord(ret => complete(ret.Error), "", ""))
        );
        // Speech recognition reports the missing permission as early as Initialize, and with an
        // error code of its own.
        Assert.Equal(
            ErrorCode.VoiceASRInitializeFailed,
            WaitForResult<int>(complete =>
                service.ASRVoice.Initialize(QSDK.ASRVoice.PlayMode.Speaker, ret => complete(ret.Error), TargetLanguage.English)
            )
        );
    }

    /// <summary>Starts a recording and waits until it contains audio.</summary>
    void StartRecording()
    {
        Messages.Initialize(QSDK.IMVoice.PlayMode.Default, 0, directory.Path);
        bool hasAudio = false;
        // Each call adds a handler that sets its own local variable, so a second recording in the
        // same test waits for new audio.
        Messages.NotifyRecordVolume += _ => hasAudio = true;
        Assert.Equal(0, WaitForResult<int>(complete => Messages.StartRecord(ret => complete(ret.Error), "", "")));
        RunFramesUntil(() => hasAudio);
    }

    FinishRecordInfo FinishRecording() =>
        WaitForResult<FinishRecordInfo>(complete =>
        {
            // The handler must be added before StopRecord, because the result arrives through this
            // event alone.
            Messages.FinishRecordEvent += (_, info) => complete(info);
            Messages.StopRecord();
        });

    /// <summary>
    /// The services are released before the platform is torn down, and the directory with their
    /// files goes last.
    /// </summary>
    public override void Dispose()
    {
        Messages.Release();
        service.ASRVoice.Release();
        base.Dispose();
        directory.Dispose();
    }
}
