namespace NimbraRenderer;

/// <summary>
/// Resolves the name "PrePassOut" for each pass that uses it: to the latest texture that an earlier pass has written and that was
/// created with <c>canAsPred</c>.
/// </summary>
public sealed class NBRPRenderPredManager(FrameLog log)
{
    readonly HashSet<ResourceProxy> candidates = [];

    public void Register(ResourceProxy handle) => candidates.Add(handle);

    public bool CanBePred(ResourceProxy handle) => candidates.Contains(handle);

    /// <summary>
    /// Replaces the placeholder with the actual textures. Returns false if a pass has no predecessor with such a texture.
    /// </summary>
    internal bool Replace(List<NBRPRenderPass> passes)
    {
        bool inputsAreGood = ReplaceInputs(passes);
        return ReplaceOutputs(passes) && inputsAreGood;
    }

    internal void FrameEnd()
    {
        ResourceProxy.PrePassOutProxy.ResetFrame();
        candidates.Clear();
    }

    bool ReplaceInputs(List<NBRPRenderPass> passes)
    {
        for (int i = 1; i < passes.Count; i++)
        {
            NBRPRenderPass pass = passes[i];
            int place = pass.Inputs.FindIndex(static input => input.Handle == ResourceProxy.PrePassOutProxy);
            if (place < 0)
                continue;
            if (FindPredecessor(passes, i) is not { } found)
                return false;
            // Search by index: the pass may also declare the same texture by its own name, for a different shader property.
            pass.Inputs[place] = pass.Inputs[place] with
            {
                Handle = found,
            };
            pass.ReplacedProxy = found;
        }
        return true;
    }

    bool ReplaceOutputs(List<NBRPRenderPass> passes)
    {
        for (int i = 1; i < passes.Count; i++)
        {
            NBRPRenderPass pass = passes[i];
            if (!pass.Outputs.Contains(ResourceProxy.PrePassOutProxy))
                continue;
            if (FindPredecessor(passes, i) is not { } found)
                return false;
            pass.WriteAsPrePassOut(found);
            pass.ReplacedProxy = found;
        }
        return true;
    }

    ResourceProxy? FindPredecessor(List<NBRPRenderPass> passes, int of)
    {
        for (int i = of - 1; i >= 0; i--)
            foreach (ResourceProxy output in passes[i].Outputs)
                if (candidates.Contains(output))
                    return output;
        log.Error($"Pass {passes[of].PassName} Has PrePassOutProxy, But We Cannot Find Pred Resource To Replace IT!!");
        return null;
    }
}
