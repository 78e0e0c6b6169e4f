"""What all copies of the project on a machine share: things that were costly to make, by a key of all that they are made from.

They lie in ~/.cache/ferrowmark/made. Anything there may be deleted at any time.
"""
import ctypes
import fcntl
import hashlib
import os
import signal
import sys
import time
from pathlib import Path

FOLDER = Path(os.environ.get('XDG_CACHE_HOME') or Path.home() / '.cache') / 'ferrowmark/made'
SLOTS = Path(f'/tmp/ferrowmark-slots-{os.getuid()}')
ROOM = 4 << 30                                              # bytes; what was not used for the longest goes first
LIBC = ctypes.CDLL(None)


def end_with_parent():
    """Nobody waits for the work of a process whose parent was killed, but others for its slot."""
    LIBC.prctl(1, signal.SIGTERM)                           # PR_SET_PDEATHSIG, which no child inherits


end_with_parent()                                           # each maker


def key(*parts):
    """One value for bytes, the contents of files, and anything with a steady repr."""
    out = hashlib.sha256()
    for part in parts:
        piece = part if isinstance(part, bytes) else part.read_bytes() if isinstance(part, Path) else repr(part).encode()
        out.update(len(piece).to_bytes(8, 'little') + piece)
    return out.hexdigest()[:32]


def place(name):
    return FOLDER / name[:2] / name


def has(name):
    try:
        os.utime(place(name))
    except OSError:
        return False
    return True


def get(name):
    """The bytes that were kept under a key, or None."""
    return place(name).read_bytes() if has(name) else None


def put(name, data):
    write(place(name), data)
    return data


def kept(name, make):
    """What `make` returns, from the store when anybody has made it before."""
    data = get(name)
    return put(name, make()) if data is None else data


def write(path, data):
    """Writes a file at one stroke. One that says the same keeps its time, by which later steps know that it hasn't changed."""
    data = data.encode() if isinstance(data, str) else data
    if path.is_file() and path.stat().st_size == len(data) and path.read_bytes() == data:
        return
    path.parent.mkdir(parents=True, exist_ok=True)
    fresh = path.with_name(f'{path.name}.{os.getpid()}.new')
    fresh.write_bytes(data)
    fresh.replace(path)


def keep_only(folder, paths):
    """Removes all other files of a folder."""
    for path in set(folder.rglob('*')) - set(paths):
        if path.is_file():
            path.unlink()


def by_feature(folder, suffix='.txt'):
    """The recipes of a folder: the common one, on which the others may build, and then one a feature."""
    return sorted(folder.glob('*' + suffix), key=lambda path: (path.stem != 'common', path.stem))


def tidy():
    """Once an hour: makes room."""
    mark = FOLDER / 'tidied'
    if not FOLDER.exists() or mark.exists() and time.time() - mark.stat().st_mtime < 3600:
        return
    mark.touch()
    used = 0
    try:
        for facts, path in sorted(((path.stat(), path) for path in FOLDER.glob('*/*')), key=lambda file: -file[0].st_mtime):
            used += facts.st_size
            if used > ROOM:
                path.unlink()
    except FileNotFoundError:                               # another copy is writing; the next hour will do
        pass


def take_slot():
    """Waits for a processor of the machine's pool, as tools/slot does. It is given back when the file is closed."""
    SLOTS.mkdir(exist_ok=True)
    with open(SLOTS / 'line', 'a') as line:
        fcntl.flock(line, fcntl.LOCK_EX)
        while True:
            for number in range(os.cpu_count()):
                slot = open(SLOTS / str(number), 'a')
                try:
                    fcntl.flock(slot, fcntl.LOCK_EX | fcntl.LOCK_NB)
                    return slot
                except BlockingIOError:
                    slot.close()
            time.sleep(0.05)


def join(first, work, jobs, begin, values):
    """The first process works in its parent's stead, so that a small change never waits behind the compilers."""
    end_with_parent()
    if not first.acquire(False):
        join.slot = take_slot()
    if begin:
        begin(*values)
    join.work, join.jobs = work, jobs


def do(number):
    """What a large job has left free goes back to the system: others need it."""
    result = join.work(join.jobs[number])
    if int(Path('/proc/self/statm').read_text().split()[1]) > 50000:    # pages; after each job it would take a quarter longer
        LIBC.malloc_trim(0)
    return result


def each(work, jobs, processes, begin=None, values=()):
    """The results of `work` for all jobs, in their order. `begin(*values)` prepares each process.

    A process grows to half a gigabyte, and pictures and sounds are made at once.
    """
    available = int(Path('/proc/meminfo').read_text().split('MemAvailable:')[1].split()[0])
    processes = min(processes, len(jobs), available // 800_000)
    if processes < 2:
        if jobs and begin:
            begin(*values)
        return [work(job) for job in jobs]
    from concurrent.futures.process import BrokenProcessPool, ProcessPoolExecutor
    from multiprocessing import active_children, get_context
    forking = get_context('fork')                           # the processes know what their maker has read
    try:
        with ProcessPoolExecutor(processes, forking, join, (forking.Lock(), work, jobs, begin, values)) as pool:
            try:
                # Numbers, since Python 3.11 waits for ever when a process is ended while its pipe is full.
                tasks = [pool.submit(do, number) for number in range(len(jobs))]
                return [task.result() for task in tasks]
            finally:
                for process in active_children():           # some may still wait for a slot
                    process.terminate()
    except BrokenProcessPool:                               # a group of processes may have less memory than the machine
        sys.exit(f'There is too little memory for {processes} processes at a time. JOBS={-(-processes // 4)} takes less.')
