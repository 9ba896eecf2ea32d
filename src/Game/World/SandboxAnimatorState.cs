using System.Globalization;
using Ambrix;
using Engine;
using ScriptHost;

namespace VoskProject;

/// <summary>Changes the parameters of the object's <see cref="Animator"/> when an event occurs on the sandbox map.</summary>
[ScriptApi]
public sealed class SandboxAnimatorState : Component
{
    /// <summary>The manager with which the listener is registered. Another scene may have created a new one since then.</summary>
    SandboxEventManager? manager;

    public string EventName = "";

    public override void Start()
    {
        if (HotFix.Replaces(2, this))
            return;
        manager = SandboxEventManager.Instance;
        manager?.RegisterEvent(GetInstanceID(), EventName, OnStateChange);
        if (VAzavizEnv.isInited)
            VAzavizEnv.PyCall("sandbox_event_mgr", "InitState", this, EventName);
    }

    /// <summary>Sets an integer parameter of the controller.</summary>
    /// <param name="trigger">The name and the value of the parameter.</param>
    public void OnStateChange(object?[] trigger)
    {
        if (HotFix.Replaces(3, this, trigger))
            return;
        if (GetComponent<Animator>() is not { } animator)
            return;
        try
        {
            string parameter = $"{trigger[0]}";
            int value = Convert.ToInt32(trigger[1], CultureInfo.InvariantCulture);
            XLog.Info($"OnStateChange {parameter} {value} ");
            animator.SetInteger(parameter, value);
        }
        catch (Exception e)
        {
            XLog.Error($"{name}'s animator set trigger error {e}");
        }
    }

    public override void Update()
    {
        if (HotFix.Replaces(4, this))
            return;
    }

    public override void OnDestroy()
    {
        if (HotFix.Replaces(5, this))
            return;
        try
        {
            SandboxEventManager? eventManager = manager.Exists() ? manager : SandboxEventManager.Instance;
            eventManager?.UnregisterEvent(GetInstanceID(), EventName, OnStateChange);
        }
        catch (Exception e)
        {
            XLog.Error($"SandboxAnimatorEvent error {e}");
        }
    }
}
