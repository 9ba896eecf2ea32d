namespace NimbraRenderer;

/// <summary>
/// Replaces the name "PrePassOut" in each pass by the latest texture that an earlier pass writes. Only textures that were
/// created with <c>canAsPred</c> are considered.
/// </summary>
public sealed class NBRPRenderPredManager(FrameLog log)
{
    readonly HashSet<ResourceProxy> candidates = [];

    public void Register(ResourceProxy handle) => candidates.Add(handle);

    public bool CanBePred(ResourceProxy handle) => candidates.Contains(handle);

    /// <summary>
    /// Replaces the placeholder "PrePassOut" with the actual textures. Returns false if a pass has no predecessor with such a
    /// texture.
    /// </summary>
    internal bool ReplacePlaceholders(List<NBRPRenderPass> passes)
    {
        bool areInputsReplaced = ReplaceInputs(passes);
        return ReplaceOutputs(passes) && areInputsReplaced;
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
            int index = pass.Inputs.FindIndex(static input => input.Handle == ResourceProxy.PrePassOutProxy);
            if (index < 0)
                continue;
            if (FindPredecessor(passes, i) is not { } predecessor)
                return false;
            // Search by index: the pass may also declare the same texture by its own name, for a different shader property.
            pass.Inputs[index] = pass.Inputs[index] with
            {
                Handle = predecessor,
            };
            pass.ReplacedProxy = predecessor;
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
            if (FindPredecessor(passes, i) is not { } predecessor)
                return false;
            pass.WriteAsPrePassOut(predecessor);
            pass.ReplacedProxy = predecessor;
        }
        return true;
    }

    ResourceProxy? FindPredecessor(List<NBRPRenderPass> passes, int passIndex)
    {
        for (int i = passIndex - 1; i >= 0; i--)
            foreach (ResourceProxy output in passes[i].Outputs)
                if (candidates.Contains(output))
                    return output;
        log.Error($"Pass {passes[passIndex].PassName} Has PrePassOutProxy, But We Cannot Find Pred Resource To Replace IT!!");
        return null;
    }
}
