#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/Export.h"

namespace quenor {

/// What an installation may choose. The defaults are safe; a program fills the settings before its first call and
/// leaves them alone afterwards, so reading them needs no lock.
struct VEXCORE_API Settings {
    /// Key of the secret texts that travel to devices and back, 36 characters; both sides must have the same. The one
    /// here is the kit's own: it hides such texts from a glance, not from somebody who has the kit. With a key of
    /// another length nothing secret is sent.
    std::string passwordFieldKey = "pqmvxz%!*%)+*)+<>)#!~!ZRTWZRNWT##QMM";

    /// Where the program keeps its files, and where its logs go. Empty: the folder that the program lies in, and
    /// "system_log" below it. An installed program can't write there and needs others.
    std::string programFolder;
    std::string logFolder;

    /// What the library may run on this computer: names of programs, or whole command lines for the shell. Some restart
    /// it or format disks, so none runs that isn't named here. "mount.cifs" and "umount" are for shares; "mkfs.ext2" to
    /// "mkfs.ext4", "mkdosfs", "tune2fs", "/bin/fsck.sh" and "/bin/mount_ntfs.sh" for disks.
    std::vector<std::string> systemCommands;

    /// Where another program marks disks that have failed, "/temp/diskstate" on recorders. Empty: nobody does.
    std::string diskMarkFolder;

    /// Limits for XML that comes from outside: nesting, bytes, tags (a start tag, an end tag and a comment count as one
    /// each).
    std::size_t xmlDepth = 64;
    std::size_t xmlBytes = 8u << 20;
    std::size_t xmlTags = 400'000;

    /// Largest body that a device may announce. XML that it was asked for may be as long, with as many more tags.
    std::size_t messageBytes = 64u << 20;

    /// Most memory for the records of one message.
    std::size_t recordBytes = 256u << 20;

    /// Whether commands of more than 1,376 bytes go packed to devices of the older generation, in datagrams and over
    /// connections. Devices read both.
    bool packDatagrams = true;
    bool packCommands = false;

    /// The numbers of the commands by which devices of the older generation open a way for turning a camera, grant it,
    /// close it and take an operation: four, which their maker knows. Empty: RemotePTZEx can't be opened. A wrong
    /// number may restart a device or format its disks.
    std::vector<int> ptzChannelCommands;

    /// Most devices, each with its cameras, that a search or the online service remembers: anybody in the network may
    /// announce some.
    std::size_t announcedDevices = 20'000;

    /// Limits for FTP servers: most files and folders in one folder, and how many seconds a server may take to list
    /// one, to send a piece of a recording, or to let a search see when a recording ended. One that takes longer has
    /// failed for five minutes.
    std::size_t folderEntries = 200'000;
    int serverSeconds = 120;

    /// TLS to devices. A device must show a certificate signed by an authority in the CA file (keep one of your own:
    /// any name that it signed is taken), or one whose SHA-256 fingerprint is listed (hexadecimal, colons allowed).
    std::string tlsCaFile;
    std::vector<std::string> tlsFingerprints;
    /// Off takes any certificate, so that whoever sits in between can read and change everything.
    bool tlsCheckPeer = true;
    /// On, nothing but the question whether it knows TLS is said to a device in the clear, and calls give -18
    /// (TlsNeeded). Off, a device that says it knows none is believed, unless the account has gone there over checked
    /// TLS since the program began. Sound, and pictures over RTP and multicast, travel in the clear all the same:
    /// devices can't encipher them.
    bool tlsOnly = false;
    /// For old devices: TLS 1.0 and 1.1, short keys and SHA-1 too. Otherwise TLS 1.2 or newer.
    bool tlsOldDevices = false;
    /// What this side shows when it accepts TLS connections (PEM), and the key's password if it has one. So far nothing
    /// in the kit accepts any.
    std::string tlsCertificateFile = "/mnt/mtd/code/config_file/certs/servercert.pem";
    std::string tlsKeyFile = "/mnt/mtd/code/config_file/certs/serverkey.pem";
    std::string tlsKeyPassword;

    static Settings& instance();
};

}  // namespace quenor
