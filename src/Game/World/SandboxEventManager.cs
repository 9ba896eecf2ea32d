/*
 * Listeners such as SandboxAnimatorState register a callback under an event name, and Dispatch
 * passes one argument array to the callbacks of that name. Two dictionaries with the same keys are
 * kept side by side, one for object IDs and one for callbacks. Managers join a static list when
 * constructed, and Instance returns the newest survivor.
 */
using Ambrix;
using Engine;
using Engine.Events;
using ScriptHost;

namespace VoskProject;

/// <summary>An event on the sandbox map, with its arguments.</summary>
[ScriptApi]
public sealed class SandboxEvent : EngineEvent<object?[]>
{
    public void Clear() => RemoveAllListeners();
}

/// <summary>Dispatches the events of the sandbox map to listeners by name.</summary>
[ScriptApi]
public sealed class SandboxEventManager : Component
{
    static readonly List<SandboxEventManager> managers = [];

    /// <summary>The IDs of the listening objects, by event name.</summary>
    [NotStored]
    public Dictionary<string, List<int>> _eventDict = [];

    [NotStored]
    public Dictionary<string, SandboxEvent> _eventTypeDict = [];

    [NoVAzaviz]
    public SandboxEventManager() => managers.Add(this);

    /// <summary>Gets the most recently created manager that still exists, or null.</summary>
    public static SandboxEventManager? Instance
    {
        get
        {
            // Destroyed managers are dropped here, on access, since nothing else takes them out of
            // the list.
            managers.RemoveAll(static manager => !manager.Exists());
            return managers.LastOrDefault();
        }
    }

    public override void OnCreate()
    {
        if (HotFix.Replaces(6, this))
            return;
    }

    public override void Start()
    {
        if (HotFix.Replaces(7, this))
            return;
    }

    public override void Update()
    {
        if (HotFix.Replaces(8, this))
            return;
    }

    public void RegisterEvent(int guid, string eventName, Action<object?[]> function)
    {
        if (HotFix.Replaces(9, this, guid, eventName, function))
            return;
        if (!_eventDict.TryGetValue(eventName, out var listeners))
            _eventDict[eventName] = listeners = [];
        // Nothing filters duplicates: an object that registers twice has its ID listed twice, and
        // each unregistration takes out one entry.
        listeners.Add(guid);
        if (_eventTypeDict.TryGetValue(eventName, out SandboxEvent? sandboxEvent))
            XLog.Info("RegisterEvent1 ");
        else
        {
            XLog.Info("RegisterEvent2 ");
            _eventTypeDict[eventName] = sandboxEvent = new();
        }
        sandboxEvent.AddListener(function);
    }

    public void UnregisterEvent(int guid, string eventName, Action<object?[]> function)
    {
        if (HotFix.Replaces(10, this, guid, eventName, function))
            return;
        // Unknown names are ignored. Emptied entries stay in both dictionaries and are reused by
        // the next registration.
        _eventDict.GetValueOrDefault(eventName)?.Remove(guid);
        _eventTypeDict.GetValueOrDefault(eventName)?.RemoveListener(function);
    }

    public void Dispatch(string eventName, object?[] args)
    {
        if (HotFix.Replaces(11, this, eventName, args))
            return;
        XLog.Info("1Dispatch " + eventName);
        // An event without an entry is dropped, not queued, so later listeners do not receive it.
        if (!_eventTypeDict.TryGetValue(eventName, out SandboxEvent? sandboxEvent))
            return;
        XLog.Info($"1Dispatch {sandboxEvent}");
        sandboxEvent.Invoke(args);
    }
}
