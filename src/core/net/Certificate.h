#pragma once
#include <string>
#include <vector>

namespace nimbrel::core {

// Makes a key and a certificate by which a server vouches for itself, good for ten years, and writes both
// (PEM); only the owner may read the key. The names are those by which clients reach the server:
// "DNS:localhost", "IP:127.0.0.1". Throws std::runtime_error.
void MakeCertificate(const std::string& certificateFile, const std::string& keyFile,
                     const std::vector<std::string>& names);

// Whether the files hold a certificate for this address, "127.0.0.1", that is good today, and its key.
bool IsCertificateGood(const std::string& certificateFile, const std::string& keyFile,
                       const std::string& address);

}  // namespace nimbrel::core
