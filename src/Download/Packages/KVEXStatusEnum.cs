namespace Kaldor;

/// <summary>The types of reports about packages.</summary>
public enum KVEXStatusEnum
{
    INIT_SUCCESS = -1,
    INIT_FAIL = -2,
    DOWNLOAD_RES_START = 1,
    DOWNLOAD_RES_PAUSE = 2,
    DOWNLOAD_RES_SUCCESS = 3,
    DOWNLOAD_RES_FAIL = 4,
    DOWNLOAD_RES_PROGRESS = 5,
    DOWNLOAD_BATCH_START = 6,
    DOWNLOAD_BATCH_PROGRESS = 7,
    DOWNLOAD_BATCH_END = 8,
    ADD_TO_DOWNLOAD_QUEUE = 9,
    DOWNLOAD_PROGRESS = 10,
    DOWNLOAD_QUEUE_EMPTY = 11,
    ALL_RES_DOWNLOAD_SUCCESS = 12,
}
