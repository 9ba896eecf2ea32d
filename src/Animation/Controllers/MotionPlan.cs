namespace Engine.Animation;

/// <summary>The clips of a motion and the calculation of their weights.</summary>
sealed class MotionPlan
{
    /// <summary>The maximum depth of nested blend trees. More levels are usually caused by a tree that contains itself.</summary>
    const int MostLevels = 16;

    readonly Node root;

    MotionPlan(Motion motion, string user, ControllerPlan plan)
    {
        var found = new List<int>();
        root = new(motion, user, plan, found, 0);
        Clips = [.. found];
    }

    /// <summary>Gets the indices of the clips in the controller's list.</summary>
    public int[] Clips { get; }

    public static MotionPlan? Of(Motion? motion, string user, ControllerPlan plan) =>
        motion is null or BlendTree { motions: [] } ? null : new(motion, user, plan);

    /// <summary>Calculates the weight of each clip from the parameters.</summary>
    public void Weigh(double[] parameters, Span<float> shares)
    {
        shares.Clear();
        root.Weigh(parameters, 1f, shares);
    }

    sealed class Node
    {
        readonly int clip = -1;
        readonly int parameter = -1;
        readonly float[] places = [];

        public Node(Motion? motion, string user, ControllerPlan plan, List<int> clips, int level)
        {
            if (motion is AnimationClip played)
            {
                clip = clips.Count;
                clips.Add(plan.ClipOf(played));
            }
            else if (level == MostLevels)
                plan.Report($"The blend trees of {user} are nested too deeply.");
            else if (motion is BlendTree tree)
            {
                parameter = plan.ParameterOf(tree.parameter, user);
                places = Array.ConvertAll(tree.motions, blended => blended.place);
                Inner = Array.ConvertAll(tree.motions, blended => new Node(blended.motion, user, plan, clips, level + 1));
            }
        }

        public Node[]? Inner { get; }

        public void Weigh(double[] parameters, float share, Span<float> shares)
        {
            if (clip >= 0)
                shares[clip] += share;
            if (Inner is not { Length: > 0 })
                return;
            float value = parameter < 0 ? 0f : (float)parameters[parameter];
            int next = 0;
            while (next < places.Length && places[next] <= value)
                next++;
            if (next == 0 || next == places.Length)
            {
                Inner[Math.Max(next - 1, 0)].Weigh(parameters, share, shares);
                return;
            }
            float along = (value - places[next - 1]) / (places[next] - places[next - 1]);
            Inner[next - 1].Weigh(parameters, share * (1f - along), shares);
            if (along > 0f)
                Inner[next].Weigh(parameters, share * along, shares);
        }
    }
}
