/*
 * Checks when the pool of proxies lets go of C# objects that scripts have used. Most tests note
 * Proxies.Pool.Count through HostScript.CountProxies, which first clears the remains of earlier
 * tests, and compare it again after the references are gone. They run on the interpreter's thread
 * because they use the interpreter directly.
 */
using System.Runtime.CompilerServices;
using Interpreter.Binding;
using Sample;
using Tests.Scripts;

namespace ScriptHost.Tests;

/// <summary>Tests when objects that scripts reference are released.</summary>
public class LifetimeTests
{
    /// <summary>
    /// The second conversion returns the existing proxy, so the pool grows by one. Disposing both
    /// references frees it at once, without a garbage collection.
    /// </summary>
    [Fact]
    public void ObjectHasOneProxyUntilItIsReleased() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            int initialCount = HostScript.CountProxies();
            var ship = new Ship("a");
            nint pointer;
            using (PyObject proxy = PyObject.FromOwned(Proxies.ToPython(ship))!)
            {
                using PyObject sameProxy = PyObject.FromOwned(Proxies.ToPython(ship))!;
                pointer = proxy.Ref.Pointer;
                Assert.Equal(pointer, sameProxy.Ref.Pointer);
                Assert.Equal(initialCount + 1, Proxies.Pool.Count);
            }
            Assert.Equal(initialCount, Proxies.Pool.Count);
        });

    [Fact]
    public void FreedIdsAreReusedInReverseOrder()
    {
        var pool = new ObjectPool();
        // Ids start at 1, so the number n gets the id n + 1 and removing id 3 returns 2.
        int[] ids = [.. Enumerable.Range(0, 3000).Select(number => pool.Add(number, 0))];
        Assert.Equal((1, 3000), (ids[0], ids[^1]));
        Assert.Equal(2, pool.Remove(3));
        Assert.Equal(4, pool.Remove(5));
        // An id that is already free, zero, negative or beyond the highest one gives null instead
        // of an exception.
        Assert.Null(pool.Remove(5));
        Assert.Null(pool.Remove(0));
        Assert.Null(pool.Remove(-1));
        Assert.Null(pool.Remove(1 << 20));
        // The id freed last is used first: 5, then 3. After that the pool continues with 3001.
        Assert.Equal([5, 3, 3001], [pool.Add("a", 0), pool.Add("b", 0), pool.Add("c", 0)]);
        Assert.Equal("b", pool[3]);
        Assert.Null(pool[0]);
    }

    /// <summary>
    /// Each ship is its own tug, a cycle on the C# side that must not keep its proxy alive. The
    /// loop variable is deleted too, since it still holds the last ship.
    /// </summary>
    [Fact]
    public void ObjectsDroppedByScriptsAreReleased() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            int initialCount = HostScript.CountProxies();
            Python.Execute(
                """
                from Sample import *
                ships = [Ship(str(i)) for i in range(50000)]
                for ship in ships:
                    ship.tug = ship
                    ship.size
                del ships, ship
                """
            );
            // Objects passed as call arguments must also leave the pool when the call has ended.
            VAzavizEnv.PyCall("builtins", "len", Enumerable.Range(0, 50000).Select(i => new Ship("")).ToList());
            Assert.Equal(initialCount, Proxies.Pool.Count);
        });

    /// <summary>
    /// The object references a script function, which references the object's proxy, which references the object.
    /// </summary>
    [Fact]
    public void DestroyedObjectReleasesListenersThatReferToIt() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            int initialCount = HostScript.CountProxies();
            AddListeners();
            // Each listener holds its own house and so keeps one proxy alive. The function listen
            // is needed for that: a lambda written directly in the loop would look up the global
            // house.
            Assert.Equal(initialCount + 10000, Proxies.Pool.Count);
            DestroyAll();
            // Finalizers have to finish before CollectUpdate runs, the same order as in
            // CountProxies.
            GC.Collect();
            GC.WaitForPendingFinalizers();
            VAzavizEnv.CollectUpdate();
            Assert.Equal(initialCount, Proxies.Pool.Count);
        });

    /// <summary>
    /// Lighthouse.All refers to this same list, so clearing it in DestroyAll empties both.
    /// </summary>
    static readonly List<Lighthouse> lighthouses = [];

    /// <summary>
    /// Without inlining, no reference to a lighthouse stays behind in the stack frame of the test,
    /// where it could keep the object alive during the collection.
    /// </summary>
    [MethodImpl(MethodImplOptions.NoInlining)]
    static void AddListeners()
    {
        for (int i = 0; i < 10000; i++)
            lighthouses.Add(new());
        Lighthouse.All = lighthouses;
        Python.Execute(
            """
            from Sample import Lighthouse
            def listen(house):
                house.Lit += lambda: house.name
            for house in Lighthouse.get_All():
                listen(house)
            del house
            """
        );
    }

    [MethodImpl(MethodImplOptions.NoInlining)]
    static void DestroyAll()
    {
        foreach (Lighthouse lighthouse in lighthouses)
            Engine.Object.DestroyImmediate(lighthouse);
        lighthouses.Clear();
    }

    /// <summary>
    /// Harbor.Same returns its argument unchanged, so None shows that the destroyed object was
    /// converted while being passed.
    /// </summary>
    [Fact]
    public void DestroyedObjectIsPassedAsNone() =>
        HostScript.Run(
            """
            house = Lighthouse()
            assert house.Exists() and Harbor.Same(house) is house
            Lighthouse.DestroyImmediate(house)
            assert not house.Exists() and Harbor.Same(house) is None
            """
        );

    [Fact]
    public void ScriptApiWorksAfterInterpreterRestart() =>
        HostScript.RunOnInterpreterThread(() =>
        {
            var ship = new Ship("a");
            using var oldProxy = PyObject.FromOwned(Proxies.ToPython(ship));
            Python.Execute("from Sample import *; s = Ship('b'); s.Asks += lambda a, b: True; Ship.add_Launched(print)");
            // The old proxy, the listener of s and the static listener print all belong to the
            // interpreter that ends here. Launch must cope with such a listener.
            Python.Restart();
            Ship.Launch("after the restart");
            // RunOnInterpreterThread compared the session before the restart, so the classes have
            // to be published again by hand.
            HostScript.Publish();
            Python.Execute("from Sample import *; assert Ship('c').name == 'c'");
            using var newProxy = PyObject.FromOwned(Proxies.ToPython(ship));
            // Proxies from before the restart no longer count; the one left is newProxy.
            Assert.Equal(1, Proxies.Pool.Count);
        });
}
