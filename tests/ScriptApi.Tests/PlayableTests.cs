/*
 * Runs one Python script through ClientScript that builds a playable graph, connects clips to a
 * layer mixer and looks the nodes up again, by input index and by handle.
 */
namespace ScriptApi.Tests;

public class PlayableTests
{
    /// <summary>
    /// The mixer starts with two inputs and only input 0 is connected, so input 1 reads as None and
    /// AddInput appends the fade as input 2. Inputs must come back as the same Python objects,
    /// hence the tests with "is". The handle is taken before Destroy, to show that it no longer
    /// leads to a playable afterwards.
    /// </summary>
    [Fact]
    public void ScriptsBuildPlayableGraphAndReadItsNodes() =>
        ClientScript.Run(
            """
            from Engine import AnimationClip, Animator, Object, SceneObject
            from VoskEngine.Playables import (
                AnimationLayerMixerPlayable, AnimationPlayableOutput, FlexibleClipPlayable, Playable, PlayableGraph, TranslatePlayable)

            graph = PlayableGraph.Create("script")
            graph.SetTimeUpdateMode(1)
            figure = SceneObject("Figure")
            output = AnimationPlayableOutput.Create(graph, "out", figure.AddComponent(Animator))
            layers = AnimationLayerMixerPlayable.Create(graph, 2)
            layers.SetLayerAdditive(1, True)
            output.SetSourcePlayable(layers)
            assert output.GetSourcePlayable() is layers
            clips = [FlexibleClipPlayable.Create(graph, AnimationClip(), 0, 1, 1, True) for i in range(3)]
            layers.ConnectInput(0, clips[0], 0, 1.0)
            layers.SetInputWeight(0, 0.5)
            fade = TranslatePlayable.Create(graph, clips[1], clips[2], 0.5, lambda rate: rate * rate)
            assert layers.AddInput(fade, 0, 1.0) == 2
            assert layers.GetInput(0) is clips[0] and layers.GetInput(1) is None and layers.GetInput(2) is fade
            handle = fade.GetHandle()
            assert Playable.GetClsObj(handle) is fade and Playable.GetClsObj(None) is None
            graph.Play()
            graph.Destroy()
            assert Playable.GetClsObj(handle) is None
            Object.DestroyImmediate(figure)
            """
        );
}
