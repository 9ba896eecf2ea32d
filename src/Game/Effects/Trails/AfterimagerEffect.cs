using System.Runtime.InteropServices;
using Engine;

namespace VoskEngine;

/// <summary>Creates afterimages behind a moving character. The afterimages fade out.</summary>
public sealed class AfterimagerEffect : Component
{
    /// <summary>Whether new afterimages are created.</summary>
    public bool enableEffect;

    /// <summary>The material of the afterimages. Each afterimage gets a copy, whose property "_Opacity" decreases.</summary>
    public Material? effectMaterial;

    /// <summary>The interval between two afterimages in seconds.</summary>
    public float intervalTime = 0.2f;

    /// <summary>The time in seconds before an afterimage starts to fade out.</summary>
    public float lifeTime = 0.5f;

    /// <summary>The duration of the fade-out in seconds.</summary>
    public float fadeTime = 0.3f;

    readonly List<AfterImageEffectItem> effectItems = [];
    float updateTime;

    public override void Start() => enabled = sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>().Length > 0;

    /// <summary>Creates an afterimage of each visible skinned mesh.</summary>
    public void CreateEffect()
    {
        if (!effectMaterial.Exists())
            return;
        // Search the renderers each time, because the character's clothes may have changed.
        foreach (SkinnedMeshRenderer skinnedRenderer in sceneObject.GetComponentsInChildren<SkinnedMeshRenderer>())
        {
            if (!skinnedRenderer.enabled)
                continue;
            var mesh = new Mesh();
            skinnedRenderer.BakeDrawnMesh(mesh);
            var matrix = Matrix4x4.TRS(skinnedRenderer.transform.position, skinnedRenderer.transform.rotation, Vector3.one);
            effectItems.Add(new(mesh, matrix, new(effectMaterial)));
        }
    }

    public override void LateUpdate()
    {
        if (enableEffect)
        {
            updateTime += Time.deltaTime;
            if (updateTime > intervalTime)
            {
                // After a long frame, at most one afterimage is created later.
                updateTime = Math.Min(updateTime - intervalTime, intervalTime);
                CreateEffect();
            }
        }
        foreach (AfterImageEffectItem item in CollectionsMarshal.AsSpan(effectItems))
            item.Update(Time.deltaTime, lifeTime, 1f / fadeTime);
        int firstVisible = effectItems.FindIndex(item => item.isValid);
        effectItems.RemoveRange(0, firstVisible < 0 ? effectItems.Count : firstVisible);
        foreach (AfterImageEffectItem item in CollectionsMarshal.AsSpan(effectItems))
            item.Draw(sceneObject.layer);
    }

    /// <summary>Removes all afterimages, which would otherwise reappear when the component is enabled again.</summary>
    public override void OnDisable()
    {
        foreach (AfterImageEffectItem item in effectItems)
            item.Free();
        effectItems.Clear();
    }
}
