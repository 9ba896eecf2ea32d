/*
 * Offers two helpers to derived benchmarks: Add creates a sized element below a parent, and
 * RunFrame advances the engine by 16 ms and presents the result, which requires a started Device.
 */
using Engine;
using Engine.Rendering;
using Engine.UI;

namespace Benchmarks.UI;

/// <summary>The base class for benchmarks of the user interface.</summary>
public abstract class UIBenchmark : Benchmark
{
    protected static T Add<T>(Component parent, Vector2 size)
        where T : UIComponent
    {
        T element = new SceneObject(typeof(T).Name).AddComponent<T>();
        element.rectTransform.SetParent(parent.transform, worldPositionStays: false);
        element.rectTransform.sizeDelta = size;
        return element;
    }

    protected static void RunFrame()
    {
        Frame.Run(0.016);
        Device.Present();
    }
}
