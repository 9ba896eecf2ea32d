// The reference for the LogCalls benchmark: the asynchronous logger of spdlog with the client's settings. Prints a line for
// each case: its name, the time of a call in nanoseconds, and the time in milliseconds until all records are in the file.
#include <spdlog/async.h>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>

#include <chrono>
#include <cstdio>
#include <thread>
#include <vector>

using Clock = std::chrono::steady_clock;

static double nanoseconds(Clock::time_point start)
{
    return std::chrono::duration<double, std::nano>(Clock::now() - start).count();
}

static void run(const char *name, const char *file, int threads, int frames, int records)
{
    auto pool = std::make_shared<spdlog::details::thread_pool>(102400, 1);
    auto sink = std::make_shared<spdlog::sinks::basic_file_sink_mt>(file, true);
    auto log = std::make_shared<spdlog::async_logger>("dev", sink, pool, spdlog::async_overflow_policy::overrun_oldest);
    log->set_pattern("[%Y-%m-%d %H:%M:%S.%e] [%l] [client] [%s:%!:%#] [%n] %v");
    log->flush_on(spdlog::level::info);

    std::vector<double> spent(threads);
    std::vector<std::thread> callers;
    auto start = Clock::now();
    for (int caller = 0; caller < threads; caller++)
        callers.emplace_back([&, caller] {
            for (int frame = 0; frame < frames; frame++)
            {
                if (frames > 1)
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                auto before = Clock::now();
                for (int i = 0; i < records; i++)
                    SPDLOG_LOGGER_INFO(log, "unit {} moved to cell {} of the tile mesh", 100000 + i, i & 4095);
                spent[caller] += nanoseconds(before);
            }
        });
    for (auto &caller : callers)
        caller.join();
    pool.reset(); // returns when the worker has written everything
    double total = nanoseconds(start);

    double sum = 0;
    for (double one : spent)
        sum += one;
    std::printf("%s %.1f %.3f\n", name, sum / threads / frames / records, total / 1e6);
}

int main(int, char **arguments)
{
    const char *file = arguments[1];
    run("warm", file, 1, 1, 100000);
    run("burst", file, 1, 1, 100000);
    run("threads", file, 4, 1, 25000);
    run("frames", file, 1, 200, 20);
}
