"""Stands in for the listener's replay. A line of listen.log is something heard; one word alone is dropped, and two are noise."""
import argparse
import json
from pathlib import Path

parser = argparse.ArgumentParser()
parser.add_argument("--listener")
parser.add_argument("--wake-words", default="")
parser.add_argument("--per-session", action="store_true")
parser.add_argument("roots", nargs="+")
asked = parser.parse_args()
wake_words = [word for word in asked.wake_words.lower().split(",") if word]


def wakes(line):
    return any(word in line.lower() for word in wake_words)


def is_real(line):
    return wakes(line) or len(line.split()) > 2


def share(part, whole):
    return len(part) / len(whole) if whole else None


def score(logs):
    heard = [line for log in logs for line in log.read_text(encoding="utf-8").splitlines() if line.strip()]
    kept = [line for line in heard if wakes(line) or len(line.split()) > 1]
    noise = [line for line in kept if not is_real(line)]
    real_heard, real_kept = [list(filter(is_real, lines)) for lines in (heard, kept)]
    return {
        "sessions": len(logs),
        "heard": len(heard),
        "kept": len(kept),
        "noise": len(noise),
        "noiseShare": share(noise, kept),
        "strictNoiseShare": share(noise, kept),
        "realHeard": len(real_heard),
        "realKept": len(real_kept),
        "realSpeechKept": share(real_kept, real_heard),
    }


logs = sorted(log for root in asked.roots for log in Path(root).glob("*/listen.log"))
print(f"replaying {len(logs)} logs")
result = score(logs)
if asked.per_session:
    result["perSession"] = {log.parent.name: score([log]) for log in logs}
print(json.dumps(result))
