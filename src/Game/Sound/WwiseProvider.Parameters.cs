using Engine;

namespace AK.Wwise;

// States, switches, parameters, volumes, and the validation of names.
partial class WwiseProvider
{
    /// <summary>The warnings about unknown names that were already shown.</summary>
    readonly HashSet<string> shownHints = [];

    public bool SetState(string group, string state)
    {
        if (!IsInit || !IsStateGroupValid(group, state))
            return false;
        if (AkSoundEngine.SetState(group, state) == AKRESULT.AK_Success)
            return true;
        WwiseHelper.PrintLogError($"WwiseProvider: Error: 设置状态失败! 组名: \"{group}\", 值名: \"{state}\".");
        return false;
    }

    public bool SetSwitch(string group, string value, SceneObject? gameObject = null)
    {
        if (!IsInit || !IsSwitchGroupValid(group, value))
            return false;
        gameObject ??= soundGameObject;
        if (!AkSoundEngine.RegisterGameObj(gameObject))
            return false;
        if (AkSoundEngine.SetSwitch(group, value, gameObject!) == AKRESULT.AK_Success)
            return true;
        WwiseHelper.PrintLogError(
            $"WwiseProvider: Error: 设置切换失败! 组名: \"{group}\", 值名: \"{value}\", 游戏对象: \"{gameObject!.name}\"."
        );
        return false;
    }

    /// <summary>Sets the value of an audio parameter.</summary>
    /// <param name="gameObject">The object for which the value is set, or null for all objects without their own value.</param>
    public bool SetRTPC(string name, float value, SceneObject? gameObject = null)
    {
        if (!IsInit || !IsRTPCValid(name))
            return false;
        if (AkSoundEngine.SetRTPCValue(name, value, gameObject) == AKRESULT.AK_Success)
            return true;
        WwiseHelper.PrintLogError($"WwiseProvider: Error: 设置RTPC失败! RTPC名: \"{name}\".");
        return false;
    }

    public bool SetGameObjectVolume(SceneObject? gameObject, float volume) =>
        IsInit
        && AkSoundEngine.RegisterGameObj(gameObject)
        && AkSoundEngine.SetGameObjectOutputBusVolume(gameObject!, audioListener, Mathf.Clamp01(volume)) == AKRESULT.AK_Success;

    bool IsEventValid(string name)
    {
        if (string.IsNullOrEmpty(name) || !IsInit)
            return false;
        if (events.ContainsKey(name))
            return true;
        return ReportInvalid($"事件不合法! 事件名: \"{name}\".", $"There is no sound event \"{name}\".", name, events.Keys);
    }

    bool IsEventValid(uint id)
    {
        if (!IsInit)
            return false;
        if (id != 0 && eventNames.ContainsKey(id))
            return true;
        return ReportInvalid($"事件不合法! 事件ID: \"{id}\".", $"There is no sound event {id}.");
    }

    bool IsSwitchGroupValid(string group, string value) => IsGroupValid(switchGroups, "切换组", group, value);

    bool IsStateGroupValid(string group, string value) => IsGroupValid(stateGroups, "状态组", group, value);

    bool IsGroupValid(Dictionary<string, HashSet<string>> groups, string groupType, string group, string value)
    {
        if (string.IsNullOrEmpty(group) || string.IsNullOrEmpty(value) || !IsInit)
            return false;
        if (groups.TryGetValue(group, out var values) && values.Contains(value))
            return true;
        return ReportInvalid(
            $"{groupType}不合法! 组名: \"{group}\", 值名: \"{value}\".",
            $"The sound group \"{group}\" has no value \"{value}\".",
            value,
            values ?? []
        );
    }

    /// <summary>
    /// Returns whether a parameter exists. Each unknown parameter is only logged once, because parameters are often set in each
    /// frame.
    /// </summary>
    bool IsRTPCValid(string name)
    {
        if (string.IsNullOrEmpty(name) || !IsInit)
            return false;
        if (rtpcNames.Contains(name))
            return true;
        if (loggedInvalidRtpcs.Add(name))
            ReportInvalid($"RTPC不合法: \"{name}\".", $"There is no sound parameter \"{name}\".", name, rtpcNames);
        return false;
    }

    /// <summary>Logs an invalid name and returns false. The warning on the terminal is only shown once per name.</summary>
    bool ReportInvalid(string message, string hint, string name = "", IEnumerable<string>? knownNames = null)
    {
        WwiseHelper.PrintLogError("WwiseProvider: Error: " + message);
        if (shownHints.Add(hint))
            Debug.LogWarning(
                Spelling.FindNearest(name, knownNames ?? []) is { } suggestion ? $"{hint} Did you mean \"{suggestion}\"?" : hint
            );
        return false;
    }
}
