using System.Runtime.CompilerServices;
using Engine;
using Engine.Picking;
using EngineTests;

namespace PhysicsTests;

public sealed class AreaTests : EngineTest
{
    readonly List<string> told = [];
    readonly CapsuleCollider area;

    public AreaTests()
    {
        area = Place<CapsuleCollider>("area");
        area.isTrigger = true;
        area.radius = 2f;
        area.height = 6f;
        area.Entered += other => told.Add($"{other.name} in");
        area.Left += other => told.Add($"{other.name} out");
    }

    [Fact]
    public void TellsWhoComesAndGoes()
    {
        BoxCollider box = Place<BoxCollider>("box", new(10f, 0f, 0f));
        CapsuleCollider figure = Place<CapsuleCollider>("figure", new(0f, 0f, 10f));
        figure.height = 2f;
        Step();
        AssertTold();
        box.transform.position = new(2.4f, 0f, 0f);
        figure.transform.position = new(0f, 0f, 2.4f);
        Step();
        AssertTold("box in", "figure in");
        box.transform.position = new(2.1f, 2f, 0f); // moved inside the area
        Step();
        AssertTold();
        // The area moves away from the box, but not from the figure.
        area.transform.position = new(0f, 0f, 2f);
        Step();
        AssertTold("box out");
        // The ends of the capsule are round: the box is above the end, although it is within the height and the radius.
        box.transform.position = new(1.8f, 3.3f, 2f);
        Step();
        AssertTold();
        // After a rotation by 45 degrees, an edge of the box reaches into the area.
        box.transform.SetPositionAndRotation(new(2.6f, 0f, 2f), Quaternion.identity);
        Step();
        AssertTold();
        box.transform.rotation = Quaternion.Euler(0f, 45f, 0f);
        Step();
        AssertTold("box in");
        // A mirroring parent does not change the size of the box.
        Transform parent = new SceneObject("parent").transform;
        parent.localScale = new(-1f, 1f, 1f);
        box.transform.SetParent(parent, worldPositionStays: false);
        box.transform.localPosition = new(-2.6f, 0f, 2f);
        Step();
        AssertTold();
    }

    /// <summary>
    /// Compares the result for random capsules with the smallest distance between sampled points on their axes.
    /// </summary>
    [Fact]
    public void CapsulesTouchWhenTheirAxesAreCloseEnough()
    {
        var random = new System.Random(1);
        int touching = 0;
        for (int i = 0; i < 500; i++)
        {
            Vector3 center = new(i % 3 * 100f, i % 2 * 20f, i % 5 * -100f);
            Capsule one = new(center + Offset(), center + Offset(), 0.5f),
                other = new(center + Offset(), center + Offset(), 1f);
            float distance = float.MaxValue;
            for (int a = 0; a <= 100; a++)
            for (int b = 0; b <= 100; b++)
                distance = MathF.Min(
                    distance,
                    Vector3.Distance(Vector3.Lerp(one.Start, one.End, a / 100f), Vector3.Lerp(other.Start, other.End, b / 100f))
                );
            // The axes can be slightly closer between two sampled points, so borderline cases are skipped.
            if (MathF.Abs(distance - 1.5f) < 0.05f)
                continue;
            Assert.True(one.Touches(other) == distance < 1.5f, $"{one} and {other} are {distance} apart");
            touching += distance < 1.5f ? 1 : 0;
        }
        Assert.InRange(touching, 100, 400);

        Vector3 Offset() => new(random.NextSingle() * 4f, random.NextSingle() * 8f, random.NextSingle() * 4f);
    }

    [Fact]
    public void WhatEndsInsideHasLeft()
    {
        var (first, second, third) = (Place<BoxCollider>("1"), Place<BoxCollider>("2"), Place<BoxCollider>("3"));
        Step();
        AssertTold("1 in", "2 in", "3 in");
        first.sceneObject.SetActive(false);
        AssertTold("1 out");
        Engine.Object.Destroy(second.sceneObject);
        Step();
        AssertTold("2 out");
        Engine.Object.Destroy(area.sceneObject);
        Step();
        AssertTold("3 out");
        third.transform.position = Vector3.one;
        Step();
        AssertTold();
    }

    [Fact]
    public void ListenersMayDestroyWhatTheyHearOf()
    {
        var (first, second) = (Place<BoxCollider>("1"), Place<BoxCollider>("2"));
        area.Entered += _ => Engine.Object.DestroyImmediate(first.sceneObject);
        area.Entered += _ => Engine.Object.DestroyImmediate(second.sceneObject);
        Step();
        string who = told[0][..1];
        AssertTold($"{who} in", $"{who} out");
    }

    [Fact]
    public void ItsOwnFigureOtherAreasAndTheGroundAreNotInIt()
    {
        BoxCollider figure = Place<BoxCollider>("figure");
        area.transform.SetParent(figure.transform);
        CapsuleCollider other = Place<CapsuleCollider>("other area");
        other.isTrigger = true;
        Place<MeshCollider>("ground");
        Step();
        AssertTold();
        other.isTrigger = false;
        Step();
        AssertTold("other area in");
        Assert.False(Physics.Raycast(new(new(1f, 0f, -10f), Vector3.forward), out _));
    }

    /// <summary>A game can be paused for hours while menus show characters and cast rays from the pointer.</summary>
    [Fact]
    public void TheDestroyedDoNotWaitForAStep()
    {
        Step();
        WeakReference gone = Destroyed();
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(gone.IsAlive);

        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference Destroyed()
        {
            BoxCollider box = Place<BoxCollider>("box");
            Physics.Raycast(new(Vector3.zero, Vector3.up), out _);
            box.transform.position = Vector3.up;
            Engine.Object.Destroy(box.sceneObject);
            Frame.Run(0.0);
            return new(box);
        }
    }

    void AssertTold(params string[] expected)
    {
        Assert.Equal(expected, told.Order());
        told.Clear();
    }

    static void Step() => Frame.Run(Time.fixedDeltaTime * 1.01);

    static T Place<T>(string name, Vector3 position = default)
        where T : Collider
    {
        var o = new SceneObject(name);
        o.transform.position = position;
        return o.AddComponent<T>();
    }
}
