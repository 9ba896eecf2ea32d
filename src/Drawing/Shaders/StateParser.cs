/*
 * Translates the words after a render state directive into calls of PassState.Set, each with a
 * value as text and a setter that writes the value to one field. Parse picks the method by
 * directive name, and the helpers check the number of words and replace shorthands such as "off"
 * with numbers or enum names. Words that are not shorthands go to Set unchanged. Directives for
 * color attachments first pass through ParseTargets, which gives the range of attachments to set.
 * Malformed input throws an error made from the source line.
 */
namespace Engine.Rendering;

/// <summary>Parses the directives that set the render state of a pass.</summary>
static class StateParser
{
    /// <summary>Parses a directive. Returns false if it is not a render state directive.</summary>
    public static bool Parse(SourceLine line, string directive, string[] words, PassState state)
    {
        // The names are matched in lower case only. False means that nothing was set, so the
        // caller can treat the line as something else.
        switch (directive)
        {
            case "blend":
                ParseBlend(line, words, state);
                return true;
            case "blendop":
                ParseBlendOperation(line, words, state);
                return true;
            case "colormask":
                ParseColorMask(line, words, state);
                return true;
            case "cull":
                state.Set<CullMode>(line, GetSingleWord(line, words), static (ref s, v) => s.Cull = (CullMode)v);
                return true;
            case "depth":
                ParseDepth(line, words, state);
                return true;
            case "clip":
                // The setter tests for a number other than 0, so the two words become "1" and "0".
                string clip = GetSingleWord(line, words) switch
                {
                    "on" => "1",
                    "off" => "0",
                    var other => other,
                };
                state.Set(line, clip, static (ref s, v) => s.DepthClip = v != 0);
                return true;
            case "offset":
                if (words.Length != 2)
                    throw line.Error("An offset needs two numbers: slope factor and constant units.");
                state.Set(line, words[0], static (ref s, v) => s.OffsetFactor = v);
                state.Set(line, words[1], static (ref s, v) => s.OffsetUnits = v);
                return true;
            case "stencil":
                // Each word is a setting of its own, as in "ref=1 compare=Equal pass=Keep".
                foreach (string word in words)
                    ParseStencil(line, word, state);
                return true;
            default:
                return false;
        }
    }

    static string GetSingleWord(SourceLine line, string[] words) =>
        words.Length == 1 ? words[0] : throw line.Error("Exactly one value is expected.");

    // "1: One Zero" applies to the second color attachment, "One Zero" to all.
    static (int First, int End, string[] Words) ParseTargets(SourceLine line, string[] words)
    {
        if (words.Length == 0)
            throw line.Error("A value is missing.");
        // The colon must end the first word. Without it, all words are values and the range covers
        // every attachment, with End exclusive.
        if (!words[0].EndsWith(':'))
            return (0, TargetBinding.MaxColors, words);
        // "1:" gives the range from 1 to 2 and removes the prefix from the words. The cast to uint
        // turns a negative number into a large one, so a single comparison rejects "-1:" as well.
        return int.TryParse(words[0][..^1], out int target) && (uint)target < TargetBinding.MaxColors
            ? (target, target + 1, words[1..])
            : throw line.Error($"\"{words[0]}\" is not a color attachment.");
    }

    static void ParseBlend(SourceLine line, string[] allWords, PassState state)
    {
        var (first, end, words) = ParseTargets(line, allWords);
        bool isOff = words is ["off"];
        if (!isOff && words.Length is not (2 or 4))
            throw line.Error("Blending needs \"off\", two factors, or four factors with separate ones for alpha.");
        for (int i = first; i < end; i++)
        {
            // The setters capture this copy. A for loop has one variable for all its rounds, so a
            // setter that captured i and ran after the loop would see the value of end.
            int t = i;
            state.Set(line, isOff ? "0" : "1", (ref s, v) => s.Targets[t].Blend = v != 0);
            // "off" only clears the blend flag and leaves the factors as they are.
            if (isOff)
                continue;
            state.Set<BlendFactor>(line, words[0], (ref s, v) => s.Targets[t].Source = (BlendFactor)v);
            state.Set<BlendFactor>(line, words[1], (ref s, v) => s.Targets[t].Destination = (BlendFactor)v);
            // Counting from the end covers both forms. With two words, these are words 0 and 1
            // again, so alpha gets the same factors as color; with four words, they are words 2
            // and 3.
            state.Set<BlendFactor>(line, words[^2], (ref s, v) => s.Targets[t].SourceAlpha = (BlendFactor)v);
            state.Set<BlendFactor>(line, words[^1], (ref s, v) => s.Targets[t].DestinationAlpha = (BlendFactor)v);
        }
    }

    static void ParseBlendOperation(SourceLine line, string[] allWords, PassState state)
    {
        var (first, end, words) = ParseTargets(line, allWords);
        for (int i = first; i < end; i++)
        {
            int t = i;
            state.Set<BlendOperation>(line, words[0], (ref s, v) => s.Targets[t].Operation = (BlendOperation)v);
            // With a single word, the last one is also the first, so alpha uses the color
            // operation.
            state.Set<BlendOperation>(line, words[^1], (ref s, v) => s.Targets[t].OperationAlpha = (BlendOperation)v);
        }
    }

    static void ParseColorMask(SourceLine line, string[] allWords, PassState state)
    {
        var (first, end, words) = ParseTargets(line, allWords);
        string mask = GetSingleWord(line, words);
        // Letters become bits by their position in "RGBA": R is 1, G is 2, B is 4 and A is 8, so
        // "RGB" becomes "7" and "RA" becomes "9". A mask with any other character, such as a
        // number, is passed on unchanged.
        if (mask.All(c => "RGBA".Contains(c)))
            mask = mask.Sum(c => 1 << "RGBA".IndexOf(c)).ToString();
        for (int i = first; i < end; i++)
        {
            int t = i;
            state.Set(line, mask, (ref s, v) => s.Targets[t].WriteMask = (byte)v);
        }
    }

    static void ParseDepth(SourceLine line, string[] words, PassState state)
    {
        // Turning depth off means that the comparison always passes and nothing is written.
        if (words is ["off"])
            words = ["Always", "keep"];
        if (words.Length is not (1 or 2))
            throw line.Error("Depth needs \"off\", or a comparison that \"write\" or \"keep\" can follow.");
        state.Set<CompareFunction>(line, words[0], static (ref s, v) => s.DepthTest = (CompareFunction)v);
        // A comparison alone leaves the depth write setting untouched.
        if (words.Length == 2)
            state.Set(
                line,
                words[1] switch
                {
                    "write" => "1",
                    "keep" => "0",
                    _ => words[1],
                },
                static (ref s, v) => s.DepthWrite = v != 0
            );
    }

    static void ParseStencil(SourceLine line, string word, PassState state)
    {
        // The limit of 2 splits only at the first equals sign, so the value may contain more of
        // them.
        string[] pair = word.Split('=', 2);
        if (pair.Length != 2)
            throw line.Error("A stencil setting must have the form name=value.");
        // Any setting switches the stencil test on, so there is no separate word for it.
        state.Set(line, "1", static (ref s, _) => s.Stencil.enabled = true);
        string value = pair[1];
        switch (pair[0])
        {
            case "ref":
                state.Set(line, value, static (ref s, v) => s.StencilReference = (byte)v);
                break;
            case "read":
                state.Set(line, value, static (ref s, v) => s.Stencil.readMask = (byte)v);
                break;
            case "write":
                state.Set(line, value, static (ref s, v) => s.Stencil.writeMask = (byte)v);
                break;
            default:
                // The names above concern both faces. All others may have a face prefix, and
                // unknown ones are rejected there.
                ParseStencilFace(line, pair[0], value, state);
                break;
        }
    }

    // "compare" and the operations apply to both faces; "front.compare" or "back.pass" applies to one face.
    static void ParseStencilFace(SourceLine line, string name, string value, PassState state)
    {
        // A name without a prefix passes both tests. "front.pass" fails the second one and so
        // applies to the front only.
        bool isFront = !name.StartsWith("back."),
            isBack = !name.StartsWith("front.");
        // Without a dot, IndexOf returns -1 and the slice starts at 0, which keeps the whole name.
        // "back.pass" becomes "pass".
        string setting = name[(name.IndexOf('.') + 1)..];
        // Comparisons are handled apart from the operations because their values belong to a
        // different enum.
        if (setting == "compare")
        {
            if (isFront)
                state.Set<CompareFunction>(line, value, static (ref s, v) => s.Stencil.compareFunctionFront = (CompareFunction)v);
            if (isBack)
                state.Set<CompareFunction>(line, value, static (ref s, v) => s.Stencil.compareFunctionBack = (CompareFunction)v);
            return;
        }
        StateSetter? setFront = setting switch
        {
            "pass" => static (ref s, v) => s.Stencil.passOperationFront = (StencilOp)v,
            "fail" => static (ref s, v) => s.Stencil.failOperationFront = (StencilOp)v,
            "zfail" => static (ref s, v) => s.Stencil.zFailOperationFront = (StencilOp)v,
            _ => throw line.Error($"The stencil setting \"{name}\" does not exist."),
        };
        // The switch above has already thrown for unknown names, so only "zfail" can reach the
        // last case here. Keep that order when adding a setting, and add it to both switches.
        StateSetter? setBack = setting switch
        {
            "pass" => static (ref s, v) => s.Stencil.passOperationBack = (StencilOp)v,
            "fail" => static (ref s, v) => s.Stencil.failOperationBack = (StencilOp)v,
            _ => static (ref s, v) => s.Stencil.zFailOperationBack = (StencilOp)v,
        };
        if (isFront)
            state.Set<StencilOp>(line, value, setFront);
        if (isBack)
            state.Set<StencilOp>(line, value, setBack);
    }
}
