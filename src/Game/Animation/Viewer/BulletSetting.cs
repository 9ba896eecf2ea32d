using Engine;

namespace VoskEngine;

/// <summary>What flies off in an action.</summary>
[Stored]
public sealed class BulletSetting
{
    /// <summary>A template; none for the usual bullet.</summary>
    public SceneObject? effect;
    public SocketPos socket = SocketPos.fx_point_atk;

    /// <summary>Metres a second.</summary>
    public float bulletSpeed = 20f;
}

/// <summary>Bones that effects begin at, by their names.</summary>
public enum SocketPos
{
    fx_head = 0,
    fx_hit = 1,
    fx_point_atk = 2,
    fx_point_skill = 3,
    fx_root = 4,
}

/// <summary>A bullet on its way.</summary>
public sealed class BulletInfo
{
    /// <summary>Its number in the <see cref="EffectManager"/>; -1 for a copy of a template.</summary>
    public int effectId = -1;

    /// <summary>Seconds that are left of it.</summary>
    public float life;
    public float speed;
    public SceneObject? effect;
    public Transform? socket;
}
