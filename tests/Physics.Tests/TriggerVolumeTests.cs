/*
 * Checks which colliders a trigger capsule reports as entering and leaving, how overlapping
 * capsules are detected, and when destroyed colliders are released. The constructor places the
 * trigger at the origin and lets its two events write lines such as "box in" to a shared list. The
 * event tests move, disable or destroy colliders, run a frame long enough for a physics step and
 * compare the list through AssertEvents, which also empties it. An unexpected event therefore
 * fails the next comparison.
 */
using System.Runtime.CompilerServices;
using Engine;
using Engine.Picking;
using EngineTests;

namespace PhysicsTests;

public sealed class TriggerVolumeTests : EngineTest
{
    readonly List<string> events = [];
    readonly CapsuleCollider trigger;

    public TriggerVolumeTests()
    {
        trigger = AddCollider<CapsuleCollider>("area");
        trigger.isTrigger = true;
        trigger.radius = 2f;
        // The height includes the round ends, so the axis of the capsule runs only from y = -1 to
        // y = 1 (6 / 2 - 2 = 1).
        trigger.height = 6f;
        trigger.Entered += other => events.Add($"{other.name} in");
        trigger.Left += other => events.Add($"{other.name} out");
    }

    [Fact]
    public void TriggerReportsEnterAndExit()
    {
        BoxCollider box = AddCollider<BoxCollider>("box", new(10f, 0f, 0f));
        CapsuleCollider character = AddCollider<CapsuleCollider>("figure", new(0f, 0f, 10f));
        character.height = 2f;
        RunPhysicsStep();
        AssertEvents();
        // The nearest face of the unit box is now at x = 1.9, within the radius of 2. The figure
        // touches the area because 2.4 is less than the sum of both radii, 2 + 0.5.
        box.transform.position = new(2.4f, 0f, 0f);
        character.transform.position = new(0f, 0f, 2.4f);
        RunPhysicsStep();
        AssertEvents("box in", "figure in");
        box.transform.position = new(2.1f, 2f, 0f); // moved inside the area
        RunPhysicsStep();
        AssertEvents();
        // The area moves away from the box, but not from the character.
        trigger.transform.position = new(0f, 0f, 2f);
        // The gaps between the box and the axis are now 1.6 in x, 0.5 in y and 1.5 in z, a
        // distance of about 2.25. The figure is only 0.4 away.
        RunPhysicsStep();
        AssertEvents("box out");
        // The ends of the capsule are round: the box is above the end, although it is within the height and the radius.
        box.transform.position = new(1.8f, 3.3f, 2f);
        // Gaps of 1.3 in x and 1.8 in y to the upper end of the axis give a distance of about
        // 2.22, which exceeds the radius.
        RunPhysicsStep();
        AssertEvents();
        // After a rotation by 45 degrees, an edge of the box reaches into the area.
        box.transform.SetPositionAndRotation(new(2.6f, 0f, 2f), Quaternion.identity);
        RunPhysicsStep();
        AssertEvents();
        // Without the rotation the nearest face is at x = 2.1. With it, an edge lies 0.71 from the
        // center of the box, at x = 1.89.
        box.transform.rotation = Quaternion.Euler(0f, 45f, 0f);
        RunPhysicsStep();
        AssertEvents("box in");
        // A mirroring parent does not change the size of the box.
        Transform parent = new SceneObject("parent").transform;
        parent.localScale = new(-1f, 1f, 1f);
        box.transform.SetParent(parent, worldPositionStays: false);
        // The parent's scale turns the local x of -2.6 into 2.6 in the world, so the box stays
        // inside and no event is due.
        box.transform.localPosition = new(-2.6f, 0f, 2f);
        RunPhysicsStep();
        AssertEvents();
    }

    /// <summary>
    /// Compares the result for random capsules with the smallest distance between sampled points on their axes.
    /// </summary>
    [Fact]
    public void CapsulesTouchIfAxesAreCloseEnough()
    {
        var random = new System.Random(1);
        int touchingCount = 0;
        for (int i = 0; i < 500; i++)
        {
            // Both capsules use the same center, so they stay near each other while the pair is
            // also tested far from the origin.
            Vector3 center = new(i % 3 * 100f, i % 2 * 20f, i % 5 * -100f);
            Capsule first = new(center + RandomOffset(), center + RandomOffset(), 0.5f),
                second = new(center + RandomOffset(), center + RandomOffset(), 1f);
            float distance = float.MaxValue;
            for (int a = 0; a <= 100; a++)
            for (int b = 0; b <= 100; b++)
                distance = MathF.Min(
                    distance,
                    Vector3.Distance(
                        Vector3.Lerp(first.Start, first.End, a / 100f),
                        Vector3.Lerp(second.Start, second.End, b / 100f)
                    )
                );
            // The axes can be slightly closer between two sampled points, so borderline cases are skipped.
            if (MathF.Abs(distance - 1.5f) < 0.05f)
                continue;
            // The operator < binds more tightly than ==, so this checks that both answers agree.
            // The limit of 1.5 is the sum of the radii, 0.5 + 1.
            Assert.True(first.Overlaps(second) == distance < 1.5f, $"{first} and {second} are {distance} apart");
            touchingCount += distance < 1.5f ? 1 : 0;
        }
        // Makes sure that the random capsules covered both outcomes often enough.
        Assert.InRange(touchingCount, 100, 400);

        Vector3 RandomOffset() => new(random.NextSingle() * 4f, random.NextSingle() * 8f, random.NextSingle() * 4f);
    }

    [Fact]
    public void DisabledOrDestroyedColliderReportsExit()
    {
        var (first, second, third) = (
            AddCollider<BoxCollider>("1"),
            AddCollider<BoxCollider>("2"),
            AddCollider<BoxCollider>("3")
        );
        RunPhysicsStep();
        AssertEvents("1 in", "2 in", "3 in");
        // Deactivation must report the exit at once, without a physics step.
        first.sceneObject.SetActive(false);
        AssertEvents("1 out");
        Engine.Object.Destroy(second.sceneObject);
        RunPhysicsStep();
        AssertEvents("2 out");
        // When the trigger itself is destroyed, the collider that is still inside must be reported
        // as leaving.
        Engine.Object.Destroy(trigger.sceneObject);
        RunPhysicsStep();
        AssertEvents("3 out");
        third.transform.position = Vector3.one;
        RunPhysicsStep();
        AssertEvents();
    }

    [Fact]
    public void ListenersMayDestroyEnteredColliders()
    {
        var (first, second) = (AddCollider<BoxCollider>("1"), AddCollider<BoxCollider>("2"));
        // Handlers run in the order in which they were added, so the constructor's handler records
        // the entry before these two destroy the boxes.
        trigger.Entered += _ => Engine.Object.DestroyImmediate(first.sceneObject);
        trigger.Entered += _ => Engine.Object.DestroyImmediate(second.sceneObject);
        RunPhysicsStep();
        // Either box may be reported first. That report destroys both, so the other box must not
        // appear in the list at all.
        string enteredName = events[0][..1];
        AssertEvents($"{enteredName} in", $"{enteredName} out");
    }

    [Fact]
    public void TriggerIgnoresParentOtherTriggersAndTerrain()
    {
        BoxCollider character = AddCollider<BoxCollider>("figure");
        trigger.transform.SetParent(character.transform);
        CapsuleCollider otherTrigger = AddCollider<CapsuleCollider>("other area");
        otherTrigger.isTrigger = true;
        AddCollider<MeshCollider>("ground");
        RunPhysicsStep();
        AssertEvents();
        otherTrigger.isTrigger = false;
        RunPhysicsStep();
        AssertEvents("other area in");
        // The ray at x = 1 crosses the trigger, whose radius is 2, so a miss shows that rays
        // ignore triggers.
        Assert.False(Physics.Raycast(new(new(1f, 0f, -10f), Vector3.forward), out _));
    }

    /// <summary>
    /// Destroyed colliders must be released without a physics step. A game can be paused for hours while menus show characters
    /// and cast rays from the pointer.
    /// </summary>
    [Fact]
    public void DestroyedColliderIsReleasedWithoutPhysicsStep()
    {
        RunPhysicsStep();
        WeakReference destroyed = CreateDestroyedCollider();
        // A frame with no elapsed time handles destroyed objects without a physics step.
        Frame.Run(0.0);
        GC.Collect();
        Assert.False(destroyed.IsAlive);

        // If this method were inlined, the caller's stack frame could keep the box reachable and
        // the collection would not free it.
        [MethodImpl(MethodImplOptions.NoInlining)]
        WeakReference CreateDestroyedCollider()
        {
            BoxCollider box = AddCollider<BoxCollider>("box");
            Physics.Raycast(new(Vector3.zero, Vector3.up), out _);
            box.transform.position = Vector3.up;
            Engine.Object.Destroy(box.sceneObject);
            Frame.Run(0.0);
            return new(box);
        }
    }

    /// <summary>
    /// Sorts the recorded events, so the expected ones must be passed in sorted order and the order
    /// of reports is not checked. Without arguments, it asserts that nothing was reported.
    /// </summary>
    void AssertEvents(params string[] expected)
    {
        Assert.Equal(expected, events.Order());
        events.Clear();
    }

    /// <summary>
    /// The extra 1 % keeps rounding from leaving the frame just short of a step.
    /// </summary>
    static void RunPhysicsStep() => Frame.Run(Time.fixedDeltaTime * 1.01);

    static T AddCollider<T>(string name, Vector3 position = default)
        where T : Collider
    {
        var sceneObject = new SceneObject(name);
        sceneObject.transform.position = position;
        return sceneObject.AddComponent<T>();
    }
}
