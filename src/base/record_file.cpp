/*
 * Wraps a POSIX file descriptor and reports failures as an IoResult instead of throwing. Each way
 * of opening closes the previous file first, and a negative descriptor means that none is open.
 * ReplaceFile builds on this to exchange a file's whole content: readers of the path find either
 * the old bytes or the new ones.
 */
#include "base/record_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <utility>

namespace ecg {

bool IsRegularFile(const std::string& path) {
  struct stat status {};
  return stat(path.c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

IoResult BinaryFile::Open(const std::string& path) { return OpenExisting(path, O_RDWR); }

IoResult BinaryFile::OpenForReading(const std::string& path) { return OpenExisting(path, O_RDONLY); }

IoResult BinaryFile::OpenForAppending(const std::string& path) {
  // O_NOFOLLOW refuses a symbolic link as the last part of the path, which gives kNotAccessible. A
  // pipe counts as not found, so Create removes it and puts a regular file there.
  const IoResult result = OpenExisting(path, O_WRONLY | O_APPEND | O_NOFOLLOW);
  return result == IoResult::kNotFound ? Create(path) : result;
}

IoResult BinaryFile::OpenForUpdating(const std::string& path) {
  const IoResult result = OpenExisting(path, O_RDWR | O_NOFOLLOW);
  return result == IoResult::kNotFound ? Create(path) : result;
}

IoResult BinaryFile::OpenExisting(const std::string& path, int access) {
  Close();
  struct stat status {};
  if (stat(path.c_str(), &status) == 0 && !S_ISREG(status.st_mode)) return IoResult::kNotFound;
  // O_NONBLOCK means nothing to a regular file. It is for a pipe that takes its place just now.
  descriptor_ = open(path.c_str(), access | O_NONBLOCK | O_CLOEXEC);
  if (descriptor_ >= 0) return IoResult::kOk;
  return errno == ENOENT || errno == ENOTDIR ? IoResult::kNotFound : IoResult::kNotAccessible;
}

IoResult BinaryFile::Create(const std::string& path) {
  Close();
  // Removing the name leaves the target of a link untouched. A failure needs no check here: if
  // something is still there, O_EXCL makes the open fail.
  unlink(path.c_str());
  descriptor_ = open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  return descriptor_ >= 0 ? IoResult::kOk : IoResult::kNotAccessible;
}

IoResult BinaryFile::Read(void* memory, std::size_t size) {
  auto* next = static_cast<char*>(memory);
  while (size > 0) {
    const ssize_t count = read(descriptor_, next, size);
    if (count < 0 && errno == EINTR) continue;
    // The end of the file is a failure too: with 6 bytes left, a request for 10 fills 6 and
    // returns kReadFailed.
    if (count <= 0) return IoResult::kReadFailed;
    next += count;
    size -= static_cast<std::size_t>(count);
  }
  return IoResult::kOk;
}

IoResult BinaryFile::Write(const void* memory, std::size_t size) {
  const auto* next = static_cast<const char*>(memory);
  while (size > 0) {
    const ssize_t count = write(descriptor_, next, size);
    if (count < 0 && errno == EINTR) continue;
    // A count of 0 ends the loop as well, which could otherwise go on forever.
    if (count <= 0) return IoResult::kWriteFailed;
    next += count;
    size -= static_cast<std::size_t>(count);
  }
  return IoResult::kOk;
}

IoResult BinaryFile::Seek(std::int64_t position) {
  return lseek(descriptor_, static_cast<off_t>(position), SEEK_SET) < 0 ? IoResult::kReadFailed : IoResult::kOk;
}

std::int64_t BinaryFile::Size() const {
  struct stat status {};
  return fstat(descriptor_, &status) == 0 ? status.st_size : 0;
}

void BinaryFile::TakePermissionsOf(const std::string& path) {
  struct stat other {};
  if (stat(path.c_str(), &other) != 0 || !S_ISREG(other.st_mode)) return;
  // Only root can give the new file to the owner of the old one. Others can still leave it to the same group. Where
  // they can't, its new group may do what everybody may.
  const bool same_group =
      fchown(descriptor_, other.st_uid, other.st_gid) == 0 || fchown(descriptor_, -1, other.st_gid) == 0;
  mode_t rights = other.st_mode & 0777U;
  // Without the group, 0664 becomes 0644 and 0640 becomes 0600. The owner's rights stay as they
  // are.
  if (!same_group) rights = (rights & 0707U) | ((rights & 07U) << 3U);
  fchmod(descriptor_, rights | S_IRUSR | S_IWUSR);
}

IoResult BinaryFile::Sync() {
  // EINVAL: this file system has nothing to wait for.
  return fsync(descriptor_) == 0 || errno == EINVAL ? IoResult::kOk : IoResult::kWriteFailed;
}

IoResult BinaryFile::Close() {
  if (descriptor_ < 0) return IoResult::kOk;
  // The descriptor is given up even when close fails, so a second Close can't hit a number that
  // the system has since reused.
  return close(std::exchange(descriptor_, -1)) == 0 ? IoResult::kOk : IoResult::kWriteFailed;
}

IoResult ReplaceFile(const std::string& path, std::string_view bytes) {
  const std::string new_path = path + ".new";
  BinaryFile file;
  IoResult result = file.Create(new_path);
  if (result == IoResult::kOk) file.TakePermissionsOf(path);
  if (result == IoResult::kOk) result = file.Write(bytes.data(), bytes.size());
  // The bytes must be on the disk before the rename, or a crash could leave the path with an
  // incomplete file. Up to the rename, a failure costs only the ".new" file.
  if (result == IoResult::kOk) result = file.Sync();
  if (result == IoResult::kOk) result = file.Close();
  if (result == IoResult::kOk && std::rename(new_path.c_str(), path.c_str()) != 0) result = IoResult::kNotAccessible;
  if (result != IoResult::kOk) unlink(new_path.c_str());
  return result;
}

}  // namespace ecg
