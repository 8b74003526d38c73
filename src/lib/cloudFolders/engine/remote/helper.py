"""The hands of a folder sync on the cloud computer: helper.py <job> <id> [arguments].

It runs in the root of the workspace and needs only the standard library. A job prints one line
and exits with 0, or writes one line to standard error and exits with 1. Files are replaced by
the same rules as on the person's computer (revisions.ts).
"""

import base64
import contextlib
import fcntl
import hashlib
import json
import os
import re
import shlex
import shutil
import signal
import stat
import subprocess
import sys
import tarfile
import time
import unicodedata
import uuid

# Filled in before the upload, so that both sides skip the same folders.
SKIP_DIRS = set("{{SKIP_DIRS}}".split())
STATE = ".nuvro-cloud"
HISTORY = os.path.join(STATE, "revisions-v1")
PENDING = ".nuvro-part"
MIB = 1024 * 1024
PART_BYTES = 3 * MIB
RECORD_OVERHEAD = 16 * 1024
FREE_SPACE_RESERVE = 256 * MIB
TRANSFER_ID = re.compile("[0-9a-f]{32}")
ABANDONED_AFTER_SECONDS = 24 * 60 * 60


class Refusal(Exception):
    pass


# The jobs. Each gets its working folder first.


def manifest(work, folder):
    folder = clean_folder(folder)
    files, skipped = {}, []
    for directory in walk(folder):
        recover(directory)
        for name in sorted(os.listdir(directory)):
            if name == ".DS_Store" or name.endswith(PENDING):
                continue
            path = os.path.join(directory, name)
            rel = os.path.relpath(path, folder)
            found = os.lstat(path)
            if stat.S_ISREG(found.st_mode) and is_text(rel):
                files[rel] = {"h": sha256(path), "s": found.st_size}
            elif not stat.S_ISDIR(found.st_mode) and name not in SKIP_DIRS:
                skipped.append(rel)
    write_json(os.path.join(work, "manifest.json"), {"files": files, "skipped": skipped})
    return "OK %d" % len(files)


def unpack(work, folder, parts, limit):
    os.makedirs(clean_folder(folder), exist_ok=True)
    root = os.path.realpath(clean_folder(folder))
    inbox = os.path.join(work, "in")
    take_admission_lock(root)
    expected = read_json(os.path.join(inbox, "expected.json"))
    check_space(root, expected, int(limit))

    archive = os.path.join(inbox, "all.tgz")
    with open(archive, "wb") as joined:
        for index in range(int(parts)):
            with open(os.path.join(inbox, "part-%04d" % index), "rb") as part:
                shutil.copyfileobj(part, joined)

    # A Mac's tar may compose the accents of a name differently than its disk does.
    by_composed = {composed(name): name for name in expected}
    count = 0
    with tarfile.open(archive, "r:gz") as tar:
        for member in tar:
            # The second name of one file comes as a hard link.
            if not (member.isfile() or member.islnk()):
                continue
            name = member.name
            if name not in expected:
                name = by_composed.get(composed(name), name)
            target = os.path.realpath(os.path.join(root, name))
            if target == root or not is_within(target, root):
                raise Refusal("unsafe name in upload: %r" % name)
            if name not in expected:
                raise Refusal("unexpected file in upload: %r" % name)
            receive(tar.extractfile(member), member.mode, target, expected[name])
            count += 1
    shutil.rmtree(inbox)
    return "OK %d" % count


def pack(work, folder):
    folder = clean_folder(folder)
    outbox = os.path.join(work, "out")
    archive = os.path.join(outbox, "all.tgz")
    with tarfile.open(archive, "w:gz", compresslevel=6) as tar:
        for rel in read_json(os.path.join(outbox, "list.json")):
            tar.add(os.path.join(folder, clean(rel)), arcname=rel, recursive=False)
    count = 0
    with open(archive, "rb") as packed:
        for chunk in iter(lambda: packed.read(PART_BYTES), b""):
            with open(os.path.join(outbox, "part-%04d.b64" % count), "wb") as part:
                part.write(base64.b64encode(chunk))
            count += 1
    os.remove(archive)
    return "OK %d" % count


def trash(work, folder, folder_id):
    if not is_id(folder_id):
        raise Refusal("bad folder id")
    root = os.path.realpath(clean_folder(folder))
    listed = read_json(os.path.join(work, "out", "expected.json"))
    stamp = os.path.join(STATE, folder_id, "trash", time.strftime("%Y%m%d-%H%M%S"))
    # Two syncs in one second must not replace each other's files.
    destination, number = stamp, 1
    while os.path.lexists(destination):
        number += 1
        destination = "%s-%d" % (stamp, number)
    count = 0
    for rel in read_json(os.path.join(work, "out", "trash.json")):
        path = os.path.join(root, clean(rel))
        if not os.path.isfile(path) or not is_within(os.path.realpath(os.path.dirname(path)), root):
            continue
        if sha256(path) != listed[rel]:
            continue  # Edited since the listing: the edit wins.
        kept = os.path.join(destination, clean(rel))
        os.makedirs(os.path.dirname(kept), exist_ok=True)
        shutil.move(path, kept)
        count += 1
    return "OK %d" % count


def finish(work):
    if not TRANSFER_ID.fullmatch(os.path.basename(work)):
        raise Refusal("bad transfer id")
    shutil.rmtree(work)
    # A sync that was cut off never came here, and left its archives.
    for entry in os.scandir(STATE):
        if TRANSFER_ID.fullmatch(entry.name) and time.time() - entry.stat().st_mtime > ABANDONED_AFTER_SECONDS:
            shutil.rmtree(entry.path, ignore_errors=True)


def run(work, run_id, folder, command):
    folder = clean_folder(folder)
    os.makedirs(os.path.join(work, "runs"), exist_ok=True)
    os.makedirs(folder, exist_ok=True)
    files = shlex.quote(os.path.abspath(os.path.join(work, "runs", run_id)))
    # The status gets its name once it is written, or a poll could find it empty.
    script = "( {0}\n) > {1}.log 2>&1; echo $? > {1}.new; mv {1}.new {1}.rc".format(command, files)
    null = subprocess.DEVNULL
    subprocess.Popen(
        ["/bin/bash", "-lc", script], cwd=folder, stdin=null, stdout=null, stderr=null, start_new_session=True
    )
    return "OK started"


def tail(work, run_id, offset):
    files = os.path.join(work, "runs", run_id)
    code, data = None, b""
    # The status first: once there is one, the log is whole.
    with contextlib.suppress(FileNotFoundError), open(files + ".rc") as status:
        text = status.read().strip()
        code = int(text) if re.fullmatch("-?[0-9]+", text) else 1
    with contextlib.suppress(FileNotFoundError), open(files + ".log", "rb") as log:
        log.seek(int(offset))
        data = log.read(200000)
    poll = {"data": base64.b64encode(data).decode(), "next": int(offset) + len(data), "code": code}
    write_json(files + ".poll.json", poll)
    return "OK"


# Replacing a file.


def receive(content, mode, target, expected):
    os.makedirs(os.path.dirname(target), exist_ok=True)
    pending = os.path.join(os.path.dirname(target), uuid.uuid4().hex + PENDING)
    try:
        with open(pending, "xb") as file:
            shutil.copyfileobj(content, file)
        os.chmod(pending, mode & 0o777 | 0o600)
        if sha256(pending) != expected["incoming"]:
            raise Refusal("Local file changed during transfer. Sync again.")
        install(pending, target, expected["base"])
    finally:
        with contextlib.suppress(FileNotFoundError):
            os.remove(pending)


def install(staged, target, expected_hash):
    if os.path.isdir(target):
        remove_empty_tree(target)
    aside = concurrent_name(target)
    try:
        os.rename(target, aside)
    except FileNotFoundError:
        aside = None
    try:
        if (aside and sha256(aside)) != expected_hash:
            raise Refusal("File changed during transfer. Sync again to keep both edits.")
        os.link(staged, target)
    except Exception:
        if aside:
            # When a third save has taken the name, the displaced file stays in sight beside it.
            with contextlib.suppress(FileExistsError):
                os.link(aside, target)
                os.remove(aside)
        raise
    if aside:
        retain(aside, target, expected_hash)


def remove_empty_tree(folder):
    for entry in list(os.scandir(folder)):
        if not entry.is_dir(follow_symlinks=False):
            raise Refusal("A folder is in the way of a file: %s" % os.path.basename(folder))
        remove_empty_tree(entry.path)
    os.rmdir(folder)


def concurrent_name(target):
    stem, extension = os.path.splitext(os.path.basename(target))
    name = "%s (concurrent %s)%s" % (stem, uuid.uuid4().hex, extension)
    if len(os.fsencode(name)) > 255:
        name = "Concurrent save %s" % uuid.uuid4()
    return os.path.join(os.path.dirname(target), name)


def take_admission_lock(root):
    """Held until the job ends: one upload at a time checks the space and installs."""
    path = os.path.join(history_of(root, create=True), ".admission.lock")
    lock = os.open(path, os.O_RDWR | os.O_CREAT | os.O_NOFOLLOW | os.O_NONBLOCK, 0o600)
    if not stat.S_ISREG(os.fstat(lock).st_mode):
        raise Refusal("Cloud recovery lock must be a regular file.")
    for _ in range(30):
        with contextlib.suppress(BlockingIOError):
            return fcntl.flock(lock, fcntl.LOCK_EX | fcntl.LOCK_NB)
        time.sleep(0.1)
    raise Refusal("Another cloud sync is saving this folder. Retry shortly.")


def check_space(root, expected, limit):
    added = incoming = 0
    for rel, entry in expected.items():
        if not entry["base"]:
            continue
        target = os.path.realpath(os.path.join(root, rel))
        if not is_within(target, root):
            raise Refusal("unsafe upload path")
        if os.path.exists(target):
            added += footprint(target)
            incoming += entry["bytes"]
    if not added:
        return
    originals = [os.path.join(record, "original") for folder in walk(root) for record in records_of(folder)]
    used = sum(footprint(original) for original in originals if os.path.lexists(original))
    if used + added > limit or shutil.disk_usage(root).free < incoming + added + FREE_SPACE_RESERVE:
        raise Refusal(
            "Cloud recovery storage paused sync: %d of %d bytes reserved. Close cloud editors, archive "
            ".nuvro-cloud/revisions-v1 folders outside the project on the same disk, free disk space, "
            "then sync again." % (used, limit)
        )


# The files that were replaced.


def retain(previous, target, digest):
    record = os.path.join(history_of(os.path.dirname(target), create=True), str(uuid.uuid4()))
    os.mkdir(record, 0o700)
    kept = os.lstat(previous)
    about = {"name": os.path.basename(target), "hash": digest, "dev": str(kept.st_dev), "ino": str(kept.st_ino)}
    write_json(os.path.join(record, "record.json"), about, "x")
    os.rename(previous, os.path.join(record, "original"))


def recover(directory):
    for record in records_of(directory):
        original, description = os.path.join(record, "original"), os.path.join(record, "record.json")
        if not re.fullmatch("[0-9a-f-]{36}", os.path.basename(record)):
            continue
        if not is_regular(original) or not is_regular(description):
            continue
        about, kept = read_json(description), os.lstat(original)
        name, digest = str(about.get("name", "")), str(about.get("hash"))
        # The number of its disk may have changed with a start of the computer.
        if about.get("ino") != str(kept.st_ino):
            continue
        if not re.fullmatch("[^/]+", name) or not re.fullmatch("[0-9a-f]{64}", digest):
            continue
        if sha256(original) == digest:
            reclaim(original, kept)
        else:
            label = re.sub("[\r\n]", "_", name) if len(os.fsencode(name)) <= 180 else "file"
            os.link(original, os.path.join(directory, "Recovered %s - %s" % (uuid.uuid4(), label)))
            os.remove(original)
        if not os.path.lexists(original):
            shutil.rmtree(record)


def reclaim(original, before):
    """Removes a kept file that nobody can write into any more. Only a lease proves that; in doubt it stays."""
    if not hasattr(fcntl, "F_SETLEASE"):
        return
    signal.signal(signal.SIGIO, signal.SIG_IGN)
    with contextlib.suppress(OSError):
        handle = os.open(original, os.O_RDWR | os.O_NOFOLLOW | os.O_NONBLOCK)
        try:
            fcntl.fcntl(handle, fcntl.F_SETLEASE, fcntl.F_WRLCK)
            if version(before) == version(os.fstat(handle)) == version(os.lstat(original)):
                os.remove(original)
        finally:
            os.close(handle)


def history_of(directory, create=False):
    for name in (STATE, HISTORY):
        path = os.path.join(directory, name)
        if create:
            with contextlib.suppress(FileExistsError):
                os.mkdir(path, 0o700)
        if not os.path.lexists(path):
            return None
        if not stat.S_ISDIR(os.lstat(path).st_mode):
            raise Refusal("Cloud Folder history must be a local directory.")
    return path


def records_of(directory):
    history = history_of(directory)
    return subfolders(history) if history else []


def version(found):
    return found.st_dev, found.st_ino, found.st_size, found.st_mtime_ns, found.st_ctime_ns


def footprint(path):
    found = os.lstat(path)
    return max(found.st_size, found.st_blocks * 512) + RECORD_OVERHEAD


# Paths and files.


def walk(folder):
    """Unlike os.walk it fails at a folder that can't be read, whose files would otherwise pass for deleted."""
    if not os.path.lexists(folder):
        return
    yield folder
    for path in subfolders(folder):
        if os.path.basename(path) not in SKIP_DIRS:
            yield from walk(path)


def subfolders(folder):
    return sorted(entry.path for entry in os.scandir(folder) if entry.is_dir(follow_symlinks=False))


def clean_folder(folder):
    return clean(folder.strip())


def clean(path):
    """White space stays: "a.txt " is another file than "a.txt"."""
    cleaned = path.strip("/")
    if not cleaned or ".." in cleaned.split("/"):
        raise Refusal("bad path: %r" % path)
    return cleaned


def composed(name):
    return unicodedata.normalize("NFC", name)


def is_text(name):
    """False for a name whose bytes are no UTF-8, which no Mac can hold."""
    return not re.search("[\ud800-\udfff]", name)


def is_id(text):
    return re.fullmatch("[A-Za-z0-9]+", text)


def is_within(path, root):
    return path == root or path.startswith(root + os.sep)


def is_regular(path):
    return os.path.isfile(path) and not os.path.islink(path)


def sha256(path):
    digest = hashlib.sha256()
    with open(path, "rb") as file:
        for block in iter(lambda: file.read(MIB), b""):
            digest.update(block)
    return digest.hexdigest()


def read_json(path):
    with open(path, encoding="utf-8") as file:
        return json.load(file)


def write_json(path, value, mode="w"):
    with open(path, mode, encoding="utf-8") as file:
        json.dump(value, file)


JOBS = {job.__name__: job for job in (manifest, unpack, pack, trash, finish, run, tail)}


def main(verb="", job_id="", *arguments):
    if not is_id(job_id):
        raise Refusal("bad id")
    if verb not in JOBS:
        raise Refusal("unknown job")
    work = os.path.join(STATE, job_id)
    os.makedirs(work, exist_ok=True)
    answer = JOBS[verb](work, *arguments)
    if answer:
        print(answer)


if __name__ == "__main__":
    try:
        main(*sys.argv[1:])
    except Exception as error:
        sys.exit(" ".join(str(error).splitlines()) or type(error).__name__)
