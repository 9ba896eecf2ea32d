using Engine;

namespace VoskEngine;

/// <summary>The settings of the projectile that is fired during an action.</summary>
[Stored]
public sealed class BulletSetting
{
    /// <summary>The object from which the projectile is copied, or null for the default projectile.</summary>
    public SceneObject? effect;
    public SocketPos socket = SocketPos.fx_point_atk;

    /// <summary>The speed in meters per second.</summary>
    public float bulletSpeed = 20f;
}

/// <summary>The bones at which effects can start. The members are named after the bones.</summary>
public enum SocketPos
{
    fx_head = 0,
    fx_hit = 1,
    fx_point_atk = 2,
    fx_point_skill = 3,
    fx_root = 4,
}

/// <summary>A projectile in flight.</summary>
public sealed class BulletInfo
{
    /// <summary>
    /// The ID of the effect in the <see cref="EffectManager"/>, or -1 if the projectile is a copy of a template.
    /// </summary>
    public int effectId = -1;

    /// <summary>The remaining lifetime in seconds.</summary>
    public float life;
    public float speed;
    public SceneObject? effect;
    public Transform? socket;
}
