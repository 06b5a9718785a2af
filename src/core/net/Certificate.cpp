#include "core/net/Certificate.h"

#include <fcntl.h>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/x509v3.h>
#include <unistd.h>

#include <memory>
#include <stdexcept>

namespace nimbrel::core {
namespace {

template <auto Free>
struct With {
  template <class T>
  void operator()(T* object) const {
    Free(object);
  }
};
using Key = std::unique_ptr<EVP_PKEY, With<EVP_PKEY_free>>;
using Certificate = std::unique_ptr<X509, With<X509_free>>;
using File = std::unique_ptr<std::FILE, With<std::fclose>>;

constexpr long AYear = 365L * 24 * 60 * 60;

void Check(bool good) {
  if (!good) throw std::runtime_error("The server's certificate can't be made.");
}

void AddExtension(X509* certificate, int kind, const std::string& value) {
  X509V3_CTX context;
  X509V3_set_ctx_nodb(&context);
  X509V3_set_ctx(&context, certificate, certificate, nullptr, nullptr, 0);
  const std::unique_ptr<X509_EXTENSION, With<X509_EXTENSION_free>> extension(
      X509V3_EXT_conf_nid(nullptr, &context, kind, value.c_str()));
  Check(extension && X509_add_ext(certificate, extension.get(), -1));
}

File Create(const std::string& path, int mode) {
  unlink(path.c_str());
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL, mode);
  if (file < 0) throw std::runtime_error("Can't write " + path + ".");
  return File(fdopen(file, "w"));
}

}  // namespace

void MakeCertificate(const std::string& certificateFile, const std::string& keyFile,
                     const std::vector<std::string>& names) {
  const Key key(EVP_EC_gen("P-256"));
  const Certificate certificate(X509_new());
  Check(key && certificate);
  X509_set_version(certificate.get(), 2);
  std::uint32_t serial = 0;
  RAND_bytes(reinterpret_cast<unsigned char*>(&serial), sizeof(serial));
  ASN1_INTEGER_set(X509_get_serialNumber(certificate.get()), serial >> 1);
  // It still counts when the machine's time is set back.
  X509_gmtime_adj(X509_getm_notBefore(certificate.get()), -AYear);
  X509_gmtime_adj(X509_getm_notAfter(certificate.get()), 10 * AYear);
  X509_NAME* const subject = X509_get_subject_name(certificate.get());
  X509_NAME_add_entry_by_txt(subject, "CN", MBSTRING_ASC,
                             reinterpret_cast<const unsigned char*>("Vexmoor server"), -1, -1, 0);
  X509_set_issuer_name(certificate.get(), subject);
  X509_set_pubkey(certificate.get(), key.get());
  std::string list;
  for (const std::string& name : names) list += (list.empty() ? "" : ",") + name;
  AddExtension(certificate.get(), NID_subject_alt_name, list);
  Check(X509_sign(certificate.get(), key.get(), EVP_sha256()) > 0);

  Check(PEM_write_PrivateKey(Create(keyFile, 0600).get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr));
  Check(PEM_write_X509(Create(certificateFile, 0644).get(), certificate.get()));
}

bool IsCertificateGood(const std::string& certificateFile, const std::string& keyFile,
                       const std::string& address) {
  const File first(std::fopen(certificateFile.c_str(), "r")), second(std::fopen(keyFile.c_str(), "r"));
  if (!first || !second) return false;
  const Certificate certificate(PEM_read_X509(first.get(), nullptr, nullptr, nullptr));
  const Key key(PEM_read_PrivateKey(second.get(), nullptr, nullptr, nullptr));
  const bool isGood = certificate && key && X509_check_private_key(certificate.get(), key.get()) == 1 &&
                      X509_check_ip_asc(certificate.get(), address.c_str(), 0) == 1 &&
                      X509_cmp_current_time(X509_get0_notAfter(certificate.get())) > 0;
  // What was wrong with a file would be taken for the fault of the next connection.
  ERR_clear_error();
  return isGood;
}

}  // namespace nimbrel::core
