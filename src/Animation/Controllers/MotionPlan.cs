/*
 * Flattens a tree of motions into a list of clips and spreads a total weight of 1 over them. The
 * constructor walks the tree once, and each clip leaf takes the next slot in the list. Later
 * calculations walk the same nodes with the current parameters and add to the weights in those
 * slots, so weights and clip list share their order.
 */
namespace Engine.Animation;

/// <summary>Lists the clips of a motion and calculates their weights.</summary>
sealed class MotionPlan
{
    /// <summary>The maximum depth of nested blend trees. More levels are usually caused by a tree that contains itself.</summary>
    const int MaxDepth = 16;

    readonly Node root;

    MotionPlan(Motion motion, string source, ControllerPlan plan)
    {
        var clips = new List<int>();
        root = new(motion, source, plan, clips, 0);
        Clips = [.. clips];
    }

    /// <summary>Gets the indices of the clips in <see cref="ControllerPlan.Clips"/>.</summary>
    public int[] Clips { get; }

    public static MotionPlan? Create(Motion? motion, string source, ControllerPlan plan) =>
        motion is null or BlendTree { motions: [] } ? null : new(motion, source, plan);

    /// <summary>Calculates the weight of each clip from the parameters.</summary>
    public void CalculateWeights(double[] parameters, Span<float> weights)
    {
        // Leaves add to their slots, so values from the previous calculation must be removed
        // first.
        weights.Clear();
        root.AddWeights(parameters, 1f, weights);
    }

    sealed class Node
    {
        /// <summary>
        /// The slot in the clip list and the weights, not the index in the controller plan. It
        /// stays -1 for nodes without a clip.
        /// </summary>
        readonly int clip = -1;
        readonly int parameter = -1;
        readonly float[] thresholds = [];

        public Node(Motion? motion, string source, ControllerPlan plan, List<int> clips, int depth)
        {
            if (motion is AnimationClip animationClip)
            {
                // A clip that occurs twice in the tree gets two slots.
                clip = clips.Count;
                clips.Add(plan.GetClipIndex(animationClip));
            }
            else if (depth == MaxDepth)
                plan.Report($"The blend trees of {source} are nested too deeply.");
            else if (motion is BlendTree tree)
            {
                parameter = plan.FindParameter(tree.parameter, source);
                thresholds = Array.ConvertAll(tree.motions, blended => blended.place);
                Children = Array.ConvertAll(tree.motions, blended => new Node(blended.motion, source, plan, clips, depth + 1));
            }
        }

        public Node[]? Children { get; }

        public void AddWeights(double[] parameters, float weight, Span<float> weights)
        {
            if (clip >= 0)
                weights[clip] += weight;
            if (Children is not { Length: > 0 })
                return;
            float value = parameter < 0 ? 0f : (float)parameters[parameter];
            int next = 0;
            // Finds the first threshold above the value, which relies on ascending thresholds.
            while (next < thresholds.Length && thresholds[next] <= value)
                next++;
            if (next == 0 || next == thresholds.Length)
            {
                // Outside the thresholds, the first or last child takes the whole weight.
                Children[Math.Max(next - 1, 0)].AddWeights(parameters, weight, weights);
                return;
            }
            // The divisor is positive, because the value is at least the lower threshold and below
            // the upper one. With thresholds 0, 1 and 3, the value 1.5 gives 0.25: child 1 gets
            // 75% and child 2 gets 25%.
            float fraction = (value - thresholds[next - 1]) / (thresholds[next] - thresholds[next - 1]);
            Children[next - 1].AddWeights(parameters, weight * (1f - fraction), weights);
            if (fraction > 0f)
                Children[next].AddWeights(parameters, weight * fraction, weights);
        }
    }
}
