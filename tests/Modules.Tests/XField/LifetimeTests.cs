/*
 * Repeats small scripts on records and checks that the memory they used is given back.
 * ReleasedObjectsDoNotLeak measures twice, with the allocated blocks of Python inside the script
 * and with PyInstances.Count around it, and lets the garbage collector run before both.
 * ReleasedRecordIsFreedImmediately turns the collector off and watches weak references instead, so
 * there the references must disappear through ReleaseFields alone.
 */
using Interpreter.Binding;
using Tests.Scripts;

namespace Modules.Tests.XField;

/// <summary>Tests that objects that scripts have released do not leak, including reference cycles.</summary>
public class LifetimeTests
{
    /// <summary>
    /// A case is one line because it becomes the body of the loop in run, where it can use i, hero,
    /// form, E, fails and own. The hero is shared by all iterations, so a case must undo what it
    /// adds, for example with pop, clear or UnregisterFieldEvent; otherwise normal growth would
    /// count as a leak.
    /// </summary>
    [Theory]
    [InlineData("Hero().level = 5")]
    [InlineData("hero.item = Item(); hero.bag[1] = Item(); hero.bag[1].gem.power = i; hero.bag.pop(1)")]
    [InlineData("hero.position = Vector3(i, 0, 0); hero.position.x = 5; sync(hero); save(hero)")]
    [InlineData("hero.tags.append('a'); hero.tags.sort(); hero.tags.pop(); hero.path.append(Vector3()); hero.path.clear()")]
    [InlineData(
        "other = Hero(); other.UnSerialize(form, True, False); other.UnSerialize(form, False, False); other.ReleaseFields()"
    )]
    [InlineData("other = Hero(); other.bag[1] = Item(); other.RegisterFieldEvent(E, lambda name, other=other: None)")]
    [InlineData("hero.UnregisterFieldEvent(E, hero.RegisterFieldEvent(E, lambda name: hero)); hero.level = i")]
    [InlineData("own(Item)")]
    [InlineData("fails(lambda: hero.bag.__setitem__('a', 1)); fails(lambda: hero.UnSerialize({'level': ''}, True, True))")]
    [InlineData("other = Bag(); other['a'] = Item(); fails(lambda: setattr(hero, 'bag', other))")]
    [InlineData("hero.DecorateValue([1, 2, 3], Hero.position); hero.DecorateValue({'count': 2}, Hero.item)")]
    public void ReleasedObjectsDoNotLeak(string script) =>
        Python.Run(() =>
        {
            // Earlier tests may have left instances behind, so only the difference to this count
            // is meaningful.
            int initialCount = PyInstances.Count;
            // The first run fills caches, the second gives the baseline. One block lost per
            // iteration would add about 5000 and exceed the limit of 1000. The final del drops the
            // names that would keep the objects alive during the count that follows.
            RecordScript.Execute(
                $$"""
                import gc, sys
                E = DynamicDictEvent.ANY_CHANGE
                hero = Hero()
                hero.bag[9] = Item(); hero.bag[9].gem.power = 3; hero.position = Vector3(1, 2, 3); hero.tags.append('a')
                form = hero.Serialize(ALL, False, False)
                def fails(action):
                    try: action()
                    except TypeError: pass
                    else: raise AssertionError()
                def own(cls):
                    class Own(Hero): extra = ComplexField(cls=cls, dynamic_cls_getter=lambda data: Own)
                    Own().extra.count = 3
                def run(n):
                    for i in range(n):
                        {{script}}
                    gc.collect()
                    return sys.getallocatedblocks()
                run(100)
                before = run(100)
                more = run(5000) - before
                assert more < 1000, more    # the interpreter caches some memory; a leak would add a block per iteration
                del hero, form, run, fails, own
                """
            );
            // The hero was never released with ReleaseFields, so its reference cycles need a
            // collection before the instances are counted.
            Python.Execute("import gc; gc.collect()");
            // The loop ran 5200 times in total, so an object lost per iteration would far exceed
            // 10.
            Assert.True(PyInstances.Count - initialCount < 10, $"{PyInstances.Count - initialCount} objects leaked");
        });

    /// <summary>ReleaseFields removes the reference cycles of a record, so that no garbage collection is necessary.</summary>
    [Fact]
    public void ReleasedRecordIsFreedImmediately() =>
        RecordScript.Run(
            """
            import gc, weakref
            gc.disable()
            hero = Hero()
            hero.bag[1] = Item(); hero.item.gem.power = 4; hero.position.x = 3; hero.path.append(Vector3())
            parts = [weakref.ref(part) for part in (hero, hero.bag, hero.bag[1], hero.item.gem, hero.path)]
            hero.ReleaseFields()
            del hero
            alive = [part() for part in parts]
            gc.enable()
            assert alive == [None] * 5, alive
            """
        );
}
