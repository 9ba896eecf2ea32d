/*
 * Fires projectiles from a bone of the character, moves them forward and destroys their effects
 * when their lifetime runs out or the component is disabled. OnBullet adds entries to the shared
 * list, UpdateBullets ages and moves them, and both ways of removal go through DestroyBullet.
 */
using Engine;
using VoskPallad;

namespace VoskEngine;

// Projectiles that are fired during actions.
public sealed partial class AnimatorViewerHelper
{
    const string DefaultBullet = "effects/spell/Bolt.json";
    const float BulletLifetime = 2f;

    [NotStored]
    public List<BulletInfo> bullets = [];

    public void OnBullet()
    {
        BulletSetting setting = bulletSetting ?? new();
        if (sceneObject.GetBoneTransform(setting.socket.ToString()) is not { } socket)
            return;
        var bullet = new BulletInfo
        {
            life = BulletLifetime,
            speed = setting.bulletSpeed,
            socket = socket,
        };
        if (setting.effect.Exists())
        {
            bullet.effect = Instantiate(setting.effect);
            bullet.effect.transform.SetPositionAndRotation(socket.position, socket.rotation);
        }
        else
            bullet.effectId = EffectManager.GetInstance().CreateBulletffect(DefaultBullet, socket.position, default, null, null);
        bullets.Add(bullet);
    }

    public override void OnDisable()
    {
        bullets.ForEach(DestroyBullet);
        bullets.Clear();
        scrubRoutine = null;
    }

    void UpdateBullets()
    {
        foreach (BulletInfo bullet in bullets)
        {
            bullet.life -= Time.deltaTime;
            // An id of -1 marks a bullet that holds its own copied object instead of an effect of
            // the manager.
            bool isManaged = bullet.effectId != -1;
            // A bullet whose effect is missing is not moved, but it has already aged and so still
            // expires.
            if (
                (isManaged ? EffectManager.GetInstance().GetEffectById(bullet.effectId) : bullet.effect) is not { } effect
                || !effect.Exists()
            )
                continue;
            // Managed effects keep turning with the socket in flight; copies keep their starting
            // rotation.
            if (isManaged && bullet.socket.Exists())
                effect.transform.rotation = bullet.socket.rotation;
            effect.transform.position += effect.transform.forward * (bullet.speed * Time.deltaTime);
        }
        // Removal waits until the loop is over, because a list must not change while it is
        // enumerated.
        bullets.FindAll(static bullet => bullet.life <= 0f).ForEach(DestroyBullet);
        bullets.RemoveAll(static bullet => bullet.life <= 0f);
    }

    static void DestroyBullet(BulletInfo bullet)
    {
        if (bullet.effectId != -1)
            EffectManager.GetInstance().DestroyEffectById(bullet.effectId);
        else
            Destroy(bullet.effect);
    }
}
