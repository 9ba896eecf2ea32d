/*
 * Checks the Python module chrono from C# by running short scripts. Two theories put a case's
 * expression behind the shared import lines: one asserts that it is true, the other expects an
 * error. Two facts with longer scripts cover the choice between local times around a clock change
 * and the clocks that can be set or stopped. The last test first works in C#: it installs the time
 * zone archive, damages the result twice and reinstalls it, and then points chrono at the
 * installed directory.
 */
using Modules.Chrono;
using Tests;
using Tests.Scripts;

namespace Modules.Tests.Chrono;

/// <summary>
/// Cases chain comparisons as Python does: a == b != c means a == b and b != c. On a tie, round
/// takes the even neighbour: 500 ms gives 0 s and 1500 ms gives 2 s, while 2501 ms gives 3 s. A
/// month counts 2629746 s, a twelfth of 365.2425 days. Adding months leaves the day alone, so
/// January 31 plus one month is the invalid February 31. May 2024 starts on a Wednesday, so
/// weekday(1)[2], the second Monday, is the 13th, and a fifth Monday does not exist.
/// </summary>
public class ChronoTests
{
    /// <summary>
    /// The star import lets cases write seconds(5) without a prefix; the second import serves those
    /// that write chrono.format. The text must end with a line break, because tests append a
    /// statement directly. The compact_mode case switches the mode on and off within one list:
    /// Python evaluates the elements from left to right, so index 1 holds the repr made in between,
    /// and the mode is off again afterwards.
    /// </summary>
    const string Import = "from chrono import *\nimport chrono\n";

    /// <summary>Each case is an expression that must be true.</summary>
    [Theory]
    // Durations: integer counts, exact arithmetic, common units.
    [InlineData("seconds(5).count() == 5 and str(seconds(5)) == '5s' and minutes(1) + seconds(5) == seconds(65)")]
    [InlineData(
        "milliseconds(1500) == seconds(1.5) and str(seconds(0.07)) == '70ms' and milliseconds(seconds(2)).count() == 2000"
    )]
    [InlineData("floor(seconds(-90), minutes).count() == -2 and ceil(seconds(-90), minutes).count() == -1")]
    [InlineData("[round(milliseconds(x), seconds).count() for x in (500, 1500, 2501, -500)] == [0, 2, 3, 0]")]
    [InlineData(
        "hours(1) / minutes(1) == 60 and seconds(7) / 2 == seconds(3) and seconds(7) % seconds(4) == seconds(3) == seconds(7) % 4"
    )]
    [InlineData("3 * days(2) == days(6) and -hours(1) < duration.zero() < duration(1) == milliseconds(1)")]
    [InlineData("weeks(1) == days(7) and years(1) == months(12) and (months(1) + weeks(1)).count() == 2629746 + 604800")]
    [InlineData("len({seconds(60), minutes(1)}) == 1 and duration.max() > days(106000)")]
    // Dates.
    [InlineData("str(year(2024) / 2 / 29) == '2024-02-29' and (year(2024)/2/29).ok() and not (year(2023)/2/29).ok()")]
    [InlineData("str(year(2023)/2/29) == '2023-02-29 is not a valid year_month_day'")]
    [InlineData("year_month_day(2024, 2, 29) == year(2024)/month(2)/day(29) == month(2)/29/2024 == day(29)/2/2024")]
    [InlineData("str(sys_days(year(2024)/2/last)) == '2024-02-29' and str(month(2)/last) == 'Feb/last'")]
    [InlineData(
        "str(sys_days(year(2024)/5/weekday(1)[2])) == '2024-05-13' and str(month(5)/weekday(0)[last]) == 'May/Sun[last]'"
    )]
    [InlineData("str(sys_days(year(2024)/5/weekday(1)[last])) == '2024-05-27' and not (year(2024)/5/weekday(1)[5]).ok()")]
    [InlineData("year_month_weekday(year(2024)/5/13) == year(2024)/5/weekday(1)[2]")]
    [InlineData("sys_days(year(2000)/3/1) - sys_days(year(2000)/2/1) == days(29) and sys_days(year(1970)/1/1) == sys_days(0)")]
    [InlineData("year(2024)/1/31 + months(1) == year(2024)/2/31 and year(2024)/11/5 + months(3) == year(2025)/2/5")]
    [InlineData("year(2024)/13 != year(2025)/1 == year(2024)/12 + months(1) and year(2025)/1 - year(2024)/11 == months(2)")]
    [InlineData("year(2024)/17/1 != year(2025)/1/1 != year(2024)/13/1")]
    [InlineData("month(11) + months(3) == month(2) and month(2) - month(11) == months(3) and weekday(7) == weekday(0)")]
    [InlineData("year_month_day(floor(sys_seconds(-1), days)) == year(1969)/12/31 and weekday(sys_days(-1)) == weekday(3)")]
    [InlineData("str(year(-5)/3/1) == '-0005-03-01' and year(1900).is_leap() is False and year(2000).is_leap()")]
    [InlineData("str(month(13)) == '13 is not a valid month' and str(year(40000)).endswith(' is not a valid year')")]
    [InlineData("year(2024)/1/2 < year(2024)/2/1 and sorted([day(3), day(1)]) == [day(1), day(3)]")]
    // Time points and clocks.
    [InlineData("system_clock.now().clock is system_clock and steady_clock().now().clock is steady_clock")]
    [InlineData(
        "sys_days(year(2024)/1/2) + hours(3) == sys_time(1704164400000) and str(sys_seconds(0)) == '1970-01-01 00:00:00'"
    )]
    [InlineData("(sys_days(1) + minutes(5)).since_midnight() == minutes(5) and sys_days(3).time_since_epoch().count() == 3")]
    [InlineData("abs((clock_cast(system_clock.now(), steady_clock()) - steady_clock.now()).count()) < 10**11")]
    [InlineData("str(hh_mm_ss(milliseconds(-3723004))) == '-01:02:03.004' and hh_mm_ss(seconds(90)).minutes() == minutes(1)")]
    // Zones.
    [InlineData("str(zoned_time('Europe/Berlin', sys_seconds(1720000000))) == '2024-07-03 11:46:40 CEST'")]
    [InlineData("zoned_time('Europe/Berlin', local_days(year(2024)/1/1)).get_sys_time() == sys_days(year(2024)/1/1) - hours(1)")]
    [InlineData("locate_zone('America/New_York').to_local(sys_days(year(2040)/7/1)) == local_days(year(2040)/7/1) - hours(4)")]
    [InlineData("str(offset_time(offset_zone(minutes(-90)), sys_seconds(0))) == '1969-12-31 22:30:00 -0130'")]
    [InlineData("chrono.format('%z', zoned_time('America/St_Johns', sys_days(year(1930)/1/1))) == '-0330'")] // -03:30:52
    [InlineData("locate_zone('Asia/Tokyo') == locate_zone('Asia/Tokyo') != locate_zone('Asia/Seoul')")]
    [InlineData("len({zoned_time('Asia/Tokyo', sys_days(0)), zoned_time('Asia/Tokyo', sys_days(0))}) == 1")]
    [InlineData("offset_zone(hours(1)) == offset_zone(minutes(60)) != offset_zone(hours(2))")]
    [InlineData("zoned_time('UTC', sys_days(0)).zone_type is time_zone and current_zone().name() != ''")]
    // Formats.
    [InlineData("chrono.format('%Y-%m-%dT%H:%M:%S%Ez', zoned_time('Asia/Tokyo', sys_seconds(0))) == '1970-01-01T09:00:00+09:00'")]
    [InlineData(
        "chrono.format('%a %A %b %B %C %d|%e|%j %u %w %y %%', year(2024)/6/2) == 'Sun Sunday Jun June 20 02| 2|154 7 0 24 %'"
    )]
    [InlineData(
        "chrono.format('%c|%D|%r|%R|%T|%Z', sys_seconds(46800)) == 'Thu Jan  1 13:00:00 1970|01/01/70|01:00:00 PM|13:00|13:00:00|UTC'"
    )]
    [InlineData(
        "[chrono.format('%G-W%V %U %W', d) for d in (year(2021)/1/3, year(2024)/12/30)] == ['2020-W53 01 00', '2025-W01 52 53']"
    )]
    [InlineData("chrono.format('%T %Q%q', milliseconds(5025)) == '00:00:05.025 5025ms'")]
    [InlineData("chrono.format('off by %M:%S', seconds(-65)) == 'off by -01:05'")]
    [InlineData(
        "repr(seconds(5)) == 'chrono.duration(5s)' and [compact_mode(True), repr(seconds(5)), compact_mode(False)][1] == '5s'"
    )]
    public void ExpressionIsTrue(string expression) => Python.RunScript($"{Import}assert {expression}");

    /// <summary>
    /// Evaluating the bare expression has to raise the error, so no assert is added. Some expected
    /// texts name just the type, such as CastFailed, or stop within the sentence; they are not full
    /// messages. The two New York cases sit on clock changes: midnight of 2016-03-13 plus 150
    /// minutes is 02:30, which is skipped when 02:00 EST becomes 03:00 EDT. Midnight of 2016-11-06
    /// plus 90 minutes is 01:30, which occurs twice.
    /// </summary>
    [Theory]
    [InlineData("seconds(milliseconds(1))", "CastFailed: 1ms is not a whole count of chrono.seconds.")]
    [InlineData("sys_days(system_clock.now())", "CastFailed")]
    [InlineData("duration('a')", "CastFailed: str is not a date or time.")]
    [InlineData("hours(None)", "CastFailed")]
    [InlineData("sys_days('a')", "CastFailed")]
    [InlineData("seconds(1) + 1", "TypeError: Argument is not a duration object.")]
    [InlineData(
        "system_clock.now() - steady_clock.now()",
        "TypeError: Argument is not a duration or time_point object of same clock."
    )]
    [InlineData("local_days(0) < sys_days(0)", "TypeError: Argument is not a duration or time_point object of same clock.")]
    [InlineData("locate_zone('UTC').to_local(local_days(0))", "TypeError: Argument is not a system time point.")]
    [InlineData("locate_zone('UTC').to_sys(sys_days(0))", "TypeError: Argument is not a local time point.")]
    [InlineData(
        "sys_days(year(2023)/2/29)",
        "ValueError: Cannot perform this operation on invalid date: 2023-02-29 is not a valid year_month_day"
    )]
    [InlineData("zoned_time(None)", "RuntimeError: zoned_time constructed with a time zone pointer == nullptr")]
    [InlineData("locate_zone('Mars/Base')", "RuntimeError: Mars/Base not found in timezone database")]
    [InlineData("locate_zone('UTC').to_local(sys_seconds(1720000000000))", "ValueError: Time zones support only the years")]
    [InlineData("chrono.format('%H', year(2024))", "ValueError: The value does not support the format flag %H.")]
    [InlineData(
        "locate_zone('America/New_York').to_sys(local_days(year(2016)/3/13) + minutes(150))",
        "nonexistent_local_time: 2016-03-13 02:30:00 is in a gap between\n2016-03-13 02:00:00 EST and\n2016-03-13 03:00:00 EDT which are both equivalent to\n2016-03-13 07:00:00 UTC"
    )]
    [InlineData(
        "locate_zone('America/New_York').to_sys(local_days(year(2016)/11/6) + minutes(90))",
        "ambiguous_local_time: 2016-11-06 01:30:00 is ambiguous. It could be\n2016-11-06 01:30:00 EDT == 2016-11-06 05:30:00 UTC or\n2016-11-06 01:30:00 EST == 2016-11-06 06:30:00 UTC"
    )]
    public void InvalidExpressionRaisesError(string expression, string error) => Python.AssertRaises(error, Import + expression);

    /// <summary>
    /// With a second argument, to_sys gives a result for the same two local times that raise errors
    /// without it. For 01:30 on 2016-11-06, earliest is 05:30 UTC and latest is 06:30 UTC, hence
    /// the difference of one hour. For the skipped 02:30 on 2016-03-13, both choices give the
    /// moment of the change, 07:00 UTC.
    /// </summary>
    [Fact]
    public void ChooseResolvesAmbiguousAndSkippedLocalTimes() =>
        Python.RunScript(
            Import
                + """
                zone = locate_zone('America/New_York')
                twice = local_days(year(2016)/11/6) + minutes(90)
                assert zone.to_sys(twice, choose.latest) - zone.to_sys(twice, choose.earliest) == hours(1)
                never = local_days(year(2016)/3/13) + minutes(150)
                assert zone.to_sys(never, choose.latest) == zone.to_sys(never, choose.earliest) == sys_days(year(2016)/3/13) + hours(7)
                """
        );

    /// <summary>
    /// Running clocks move on between two calls, so near accepts a difference below 50 s in either
    /// direction, less than the shifts of 100 s and 2 hours under test. A paused clock stands still
    /// and can be compared exactly, as can the manual clock, which the script moves with set_now.
    /// That method takes a number of milliseconds or a time point: 1500, then 1500 + 1000 = 2500.
    /// </summary>
    [Fact]
    public void ClocksCanBeSetShiftedAndStopped() =>
        Python.RunScript(
            Import
                + """
                def near(a, b):
                    return -seconds(50) < a - b < seconds(50)
                game = mutable_system_clock()
                assert near(game.now(), system_clock.now())
                game.set_offset(hours(2))
                assert near(game.now(), system_clock.now() + hours(2))
                game.set_now(sys_days(year(2030)/1/1))
                game.pause()
                stopped = game.now()
                assert near(stopped, sys_days(year(2030)/1/1)) and game.now() == stopped
                game.resume()
                assert near(game.now(), stopped)

                played = relative_steady_clock()
                assert near(played.now().time_since_epoch(), duration.zero()) and played.now().clock is relative_steady_clock
                played.set_rel(steady_clock.now() - seconds(100))
                assert near(played.now().time_since_epoch(), seconds(100))

                manual = manual_steady_clock()
                assert manual.now().time_since_epoch() == duration.zero()
                manual.set_now(1500)
                assert manual.now().time_since_epoch() == milliseconds(1500)
                manual.set_now(manual.now() + seconds(1))
                assert manual.now().time_since_epoch() == milliseconds(2500)
                """
        );

    /// <summary>At its start, the client unpacks the archive that the build has created.</summary>
    [Fact]
    public void TimeZoneDatabaseIsUnpackedAndRepaired()
    {
        // The space and the apostrophe make sure that such paths work, also in the script below,
        // where the path stands between double quotes.
        using var data = new TempDirectory("it's time");
        string archive = Path.Combine(AppContext.BaseDirectory, "content", "Ambrix", "tzdata.zip");
        string directory = data["tzdata"];
        string file = Path.Combine(directory, TimeZoneDatabase.FileName);

        TimeZoneArchive.Install(archive, directory);
        // The target must be the sole entry in its parent, so an installation must not leave
        // temporary files beside it.
        Assert.Equal([directory], Directory.GetFileSystemEntries(data.Path));
        // The size after a complete installation is the measure for both repairs; the contents are
        // not compared.
        long size = new FileInfo(file).Length;
        // The file is incomplete, for example because the client was killed while it unpacked the archive.
        File.WriteAllBytes(file, File.ReadAllBytes(file)[..1000]);
        // The directory and the file exist by now, so their mere presence must not make Install
        // skip its work.
        TimeZoneArchive.Install(archive, directory);
        Assert.Equal(size, new FileInfo(file).Length);
        // Now the directory remains without its file, a second kind of damage that Install must
        // repair.
        File.Delete(file);
        TimeZoneArchive.Install(archive, directory);
        Assert.Equal(size, new FileInfo(file).Length);

        // The parent directory holds no database itself, so choosing it must raise
        // FileNotFoundError. If it does not, the AssertionError is not caught by the except clause
        // and fails the test. The last assertion shows that lookups still work after the refused
        // change; at the epoch, Berlin was one hour ahead of UTC.
        Python.RunScript(
            $"""
            {Import}
            chrono.set_tzdb_location(r"{directory}")
            chrono.reload_tzdb()
            try:
                chrono.set_tzdb_location(r"{data.Path}")
                assert False
            except FileNotFoundError:
                pass
            assert locate_zone('Europe/Berlin').to_local(sys_days(0)) == local_days(0) + hours(1)
            """
        );
    }
}
