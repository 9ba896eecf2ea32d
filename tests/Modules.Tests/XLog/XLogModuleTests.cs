/*
 * Runs Python scripts that log through xlog and then read the log file back to compare whole
 * lines. RunScript puts a common prelude before each script, which creates the file, the logger
 * and the read function, and makes that logger the default of the process; therefore the class
 * belongs to the exclusive collection. xUnit creates an instance per test, so each test has its
 * own directory, and Dispose ends logging before deleting it.
 */
using Logging;
using Tests;
using Tests.Scripts;

namespace Modules.Tests.XLog;

/// <summary>
/// Tests the module "xlog" with scripts. Their logger <c>log</c> writes to a file with the pattern "%l %s:%!:%# %v".
/// </summary>
[Collection(ExclusiveCollection.Name)]
public sealed class XLogModuleTests : IDisposable
{
    readonly TempDirectory directory = new();

    public void Dispose()
    {
        // The loggers of the script write to files in the directory, so logging must end before
        // the directory is deleted. The registry also outlives the test, and the next prelude
        // creates a logger named 'log' again.
        Python.Run(LogRegistry.Shutdown);
        directory.Dispose();
    }

    [Fact]
    public void RecordsContainLocationAndAnyObject() =>
        RunScript(
            """
            def speak():
                xlog.info(42)
            speak()
            log.warn('{} \ud800 é')
            log.error(b'bytes'); log.critical(None)
            log.log(xlog.source_loc('/a/b.py', 7, 'f'), xlog.level.info, [1])
            log.debug('unheard')
            log.set_level(xlog.level.trace)
            log.trace('heard')
            log.set_level(xlog.level.info)
            thread = threading.Thread(target=lambda: log.info('from a thread'))
            thread.start(); thread.join()
            try:
                {}['key']
            except KeyError:
                xlog.log_last_except(xlog.level.err)
            assert read()[:8] == [
                'info <test>:speak:12 42',
                'warning <test>:<module>:14 {} \\ud800 é',
                'error <test>:<module>:15 bytes',
                'critical <test>:<module>:15 None',
                'info b.py:f:7 [1]',
                'trace <test>:<module>:19 heard',
                'info <test>:<lambda>:21 from a thread',
                'error <test>:<module>:26 Traceback (most recent call last):',
            ], read()
            assert "KeyError: 'key'" in read()
            """
        );

    /// <summary>
    /// Python's print writes each argument, separator and line end separately. Pieces with only
    /// white space give no record, so print() logs nothing and print('b', 'c') logs two records.
    /// The old stdout is restored even on failure because later scripts share the interpreter.
    /// </summary>
    [Fact]
    public void PrintedTextIsLogged() =>
        RunScript(
            """
            old = sys.stdout
            xlog.hook(log, stdout=True, stdout_level=xlog.level.warn)
            try:
                print('a')
                print()
                print('b', 'c')
            finally:
                sys.stdout = old
            assert read() == ['warning <test>:<module>:14 a', *('warning <test>:<module>:16 ' + t for t in 'b c')], read()
            """
        );

    /// <summary>
    /// The wrappers must be the same Python objects on each access, since scripts compare them with
    /// "is" and find sinks in lists. An unknown name gives None from get but the default logger
    /// from prefer.
    /// </summary>
    [Fact]
    public void LoggersAndSinksKeepTheirIdentity() =>
        RunScript(
            """
            assert xlog.get('log') is log is xlog.default_logger() is xlog.prefer('none') and xlog.get('none') is None
            assert log.name == 'log' and log.level == xlog.level.info and int(log.level) == 2 and log.sinks == [file]
            seen = []
            sink = xlog.function_sink_mt(lambda level, text: seen.append((level, text)))
            sink.set_pattern('%v')
            log.add_sink(sink); log.info('one'); log.del_sink(sink); log.info('two')
            assert seen == [(xlog.level.info, 'one\n')] and log.sinks == [file]
            sink.set_log_function(None)
            own = xlog.logger('own', [sink, xlog.basic_file_sink_st(folder + '/own.log')])
            xlog.register_logger(own)
            try:
                xlog.register_logger(own)
            except RuntimeError as e:
                assert str(e) == "logger with name 'own' already exists"
            else:
                raise AssertionError()
            later = xlog.create_async('later', file, xlog.async_overflow_policy.overrun_oldest)
            assert isinstance(later, xlog.async_logger) and isinstance(xlog.global_thread_pool(), xlog.thread_pool)
            later.info('three'); later.flush()
            xlog.flush_every(datetime.timedelta(minutes=1)); xlog.flush_every(0)
            xlog.init_thread_pool(10, 2, on_thread_start=print)
            assert read()[-1].endswith('three')
            """
        );

    /// <summary>
    /// Worker threads must not wait for the interpreter: the records of other threads reach the callback in the next frame of
    /// the main thread.
    /// </summary>
    [Fact]
    public void CallbacksForOtherThreadsRunOnMainThread()
    {
        // The list is also stored on sys, through which the second script reaches it after the
        // callbacks were delivered.
        RunScript(
            """
            seen = sys.seen = []
            later = xlog.create_async_nb('later', xlog.function_sink_mt(lambda level, text: seen.append(threading.current_thread().name)))
            later.error('x'); later.flush()
            assert seen == []
            """
        );
        // Takes the place of the next frame: until this call, the record from the worker thread
        // only waits.
        Python.Run(LogCallbacks.Deliver);
        Python.RunScript("import sys\nassert len(sys.seen) == 1, sys.seen\ndel sys.seen");
    }

    void RunScript(string script)
    {
        // The test runner may use another thread for each test. Callbacks for records of this
        // thread then run at once, as the test of sinks expects, and those of other threads wait
        // for Deliver.
        Python.Run(() => LogCallbacks.MainThreadId = Environment.CurrentManagedThreadId);
        Python.RunScript(
            $"""
            import datetime, gc, sys, threading, xlog; gc.collect()  # objects of earlier tests could log their end
            folder = '{directory.Path}'
            file = xlog.basic_file_sink_mt(folder + '/log')
            log = xlog.create('log', file)
            log.set_pattern('%l %s:%!:%# %v')
            xlog.set_default_logger(log)
            def read():
                log.flush()
                with open(folder + '/log', encoding='utf-8') as f:
                    return f.read().splitlines()

            """ + script
        );
    }
}
