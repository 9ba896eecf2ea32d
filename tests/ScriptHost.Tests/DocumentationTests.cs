/*
 * Compares the __doc__ text of exported classes, methods, properties and events with the
 * signatures and summaries expected for the Beacon and Ship samples. Everything is in one test
 * because the order matters: the summaries must still be unloaded before the script reads the
 * first __doc__.
 */
namespace ScriptHost.Tests;

/// <summary>Tests the documentation of exported classes that scripts can read.</summary>
public class DocumentationTests
{
    [Fact]
    public void SummariesAreLoadedOnFirstAccess()
    {
        // The helper raises returns the first line of a message, so the accepted signature at its
        // end is checked by the last step of the script below.
        HostScript.Run("assert raises(Beacon().Stop, 'x') == 'TypeError: invalid arguments to method: Beacon.Stop'");
        // Reporting wrong arguments must not load the summaries.
        Assert.False(Summaries.AreLoaded);
        // The expected text joins signature and summary with an empty line and leaves out a None.
        // Beacon.silent therefore expects just 'int', and BeaconColor starts with its summary.
        HostScript.Run(
            """
            import pydoc
            beacon = Beacon()
            for value, forms, summary in [
                (Beacon, 'Beacon()', 'A signal for a Ship, see Beacon.Start. The color is\nwhite or null.\nCreates a dark beacon.'),
                (Beacon.Stop, 'Stop(seconds: float)', 'Stops the signal after a number of seconds.'),
                (beacon.Stop, 'Stop(seconds: float)', 'Stops the signal after a number of seconds.'),
                (Beacon.Started, 'event for function()', 'Raised when the beacon starts.'),
                (Beacon.get_Count, 'get_Count() -> int', 'Gets the number of beacons.'),
                (Beacon.count, 'int', 'Gets the number of beacons.'),
                (Beacon.Turn, 'Turn()', 'Turns the beacon.'),
                (Beacon.silent, 'int', None),
                (BeaconColor, None, 'The color of a beacon.\nRed: Means danger.'),
                (Ship.Find, 'Find(what: str, place: {"out": int}, space: {"out": Size}) -> bool', None),
                (Ship.tug, 'Ship | None', None),
                (Ship.Asks, 'event for function(Ship, int)', None),
                (len, len.__doc__, None),
            ]:
                expected = '\n\n'.join(text for text in (forms, summary) if text)
                assert value.__doc__ == expected, value.__doc__
                assert all(line in pydoc.plain(pydoc.render_doc(value)) for line in expected.split('\n'))
            overloads = Beacon.Start.__doc__.split('\n\n')[1]
            assert overloads == 'Starts the signal with a color.\nStarts the signal.', overloads
            try:
                beacon.Stop('x')
            except TypeError as error:
                assert str(error).endswith('takes: Stop(seconds: float)'), error
            """
        );
    }
}
