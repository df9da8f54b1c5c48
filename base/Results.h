#pragma once

namespace quenor {

/// What functions of the kit give when something went wrong; 0 is success. Devices refuse with the same numbers.
/// ErrorInfoHelper has a text for most. A function that gives a length gives one of these, below 0, in its place.
enum Result : int {
    // General
    NoRoom = -2,  ///< in memory, or in what the caller passed
    InvalidHandle = -3,
    NullPointer = -4,  ///< also: not open, or nothing to work on
    InvalidFunction = -5,
    WrongEnvironment = -6,  ///< the stream has another form than is asked for
    WrongFormat = -7,
    InvalidParameter = -8,
    NotReady = -9,  ///< nothing new yet: try again
    WrongLength = -10,
    RunsAlready = -11,
    NoThread = -12,  ///< the system has none to give
    QueueFull = -13,
    QueueEmpty = -14,
    TookTooLong = -15,
    NotFound = -16,
    TlsNotWanted = -17,
    TlsNeeded = -18,
    TlsFailed = -20,  ///< or took too long. As a rule the device's certificate isn't trusted: VEXCORE_DEBUG=3 tells

    // Files and disks
    NoSuchFile = -101,
    CannotOpenFile = -103,
    CannotWriteFile = -105,
    NoSuchPlace = -106,  ///< in a file
    EndOfFile = -107,

    // The network
    NoSocket = -201,
    CannotMakeSocket = -202,  ///< the program has no descriptor left, as a rule
    CannotBind = -203,        ///< another program has the port
    CannotConnect = -204,
    CannotSend = -210,
    SendingTookTooLong = -211,
    ConnectionLost = -212,
    NothingReceived = -213,  ///< in time. Who reads a stream reads again.
    NoAddress = -214,
    CannotJoinGroup = -215,
    UnknownProtocol = -217,
    DamagedHead = -231,
    DamagedPacket = -233,
    CannotMakePacket = -234,
    CannotUnpack = -236,

    NoRecords = -311,  ///< nothing fits a query

    // Commands
    OtherCommand = -401,  ///< than was expected
    DamagedCommandHead = -402,
    DamagedCommandBody = -404,
    WrongCommandBody = -405,

    // Devices
    UnexpectedResponse = -501,
    DeviceFailed = -502,  ///< to do what it was told, or what it keeps can't be read
    NotOpen = -503,       ///< or closed meanwhile
    Busy = -505,          ///< also: open already
    NotSupported = -506,
    WrongUserName = -507,
    WrongPassword = -508,
    TooManyConnections = -511,
    NoPrivilege = -512,
    NotConfigured = -513,
    UserLocked = -515,
    UserLoggedInElsewhere = -516,
    LoginUnderWay = -517,

    // Names and passwords that travel ciphered
    NothingToSearch = -661,
    CannotEncipher = -663,
    CannotDecipher = -664,

    // Recordings
    RecordOpenFailed = -702,
    RecordWriteFailed = -703,
    RecordIndexWriteFailed = -704,
    RecordIndexOpenFailed = -705,
    RecordFileFull = -707,
    RecordNoRoot = -708,
    RecordNoDirectory = -713,
    RecordQueryFailed = -720,
    RecordNotOpen = -721,
    RecordSeekFailed = -725,
    RecordReadEnd = -726,
    RecordNoData = -728,
    InvalidDevice = -734,
    RecordNoDeviceList = -735,
    RecordNoDayList = -736,
    RecordTimeWentBack = -737,
    RecordIoError = -739,
    RecordDirectoriesChanged = -740,
    RecordDiskUnknown = -741,
    RecordInvalidFileName = -747,
    RecordNoPolicy = -751,
    RecordBeforeBegin = -752,
    RecordInvalidDate = -753,
    RecordNoGroup = -755,
    RecordNoRoom = -756,
    RecordNameTaken = -757,
    RecordNoFreeFile = -759,
    RecordFrameDropped = -762,
    RecordLockFailed = -764,
    RecordUnlockFailed = -765,
    RecordNotReady = -766,
    RecordIndexCreateFailed = -767,
    RecordNoUsableDirectory = -768,
    RecordNameFailed = -769,
};

/// Whether a result is the network's word, so that no device has had a say.
constexpr bool isOfNetwork(int result) { return result <= -200 && result > -300; }

}  // namespace quenor
