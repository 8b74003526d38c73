"""Stands in for the Studio script and the Ableton behind it. The set is a file in the state folder.

A request's `misbehaves` field makes it fail as the real one can: "crashes", "chats" or "hangs".
"""
import base64, io, json, os, sys, time, wave

_tools, state_folder, drawings_folder = sys.argv[1:]
request = json.load(sys.stdin)
state_file = os.path.join(state_folder, "set.json")
state = json.load(open(state_file)) if os.path.exists(state_file) else {"made": 0, "pendingTakes": []}

TRACKS = [
    {"name": "Bass", "clips": [{"slot": 0, "name": "Verse"}, {"slot": 2, "name": "Chorus"}]},
    {"name": "Kick", "clips": [{"slot": 0, "name": "Four on the floor"}]},
]
SOUNDS = [{"id": "sub", "name": "Round sub", "description": "A soft sine bass", "trackName": "Bass", "available": True}]
INSTRUMENTS = [{"source": "ableton", "id": "bass-1", "name": "Bass"}, {"source": "serum", "id": "reese", "name": "Reese"}]


def new_id():
    state["made"] += 1
    return "take-%d" % state["made"]


def variation():
    take = {"id": new_id(), "label": "%s · Clip %d" % (request["trackName"], request["slot"] + 1)}
    state["pendingTakes"].append(take)
    return {"takeId": take["id"], "message": "A variation is ready on a copy of the track."}


def settle(message):
    others = [take for take in state["pendingTakes"] if take["id"] != request["takeId"]]
    if others == state["pendingTakes"]:
        return {"ok": False, "error": "That take is gone."}
    state["pendingTakes"] = others
    return {"message": message}


def send_drawing():
    sound = base64.b64decode(request["wav"])
    wave.open(io.BytesIO(sound)).close()
    os.makedirs(drawings_folder, exist_ok=True)
    with open(os.path.join(drawings_folder, new_id() + ".wav"), "wb") as file:
        file.write(sound)
    return {}


OPERATIONS = {
    "inspect": lambda: {"connected": True, "tracks": TRACKS, "sounds": SOUNDS, "pendingTakes": state["pendingTakes"]},
    "load": lambda: {"message": "The sound is loaded."},
    "variation": variation,
    "audition": lambda: {"message": "The clip is playing."},
    "keep": lambda: settle("The take is kept."),
    "discard": lambda: settle("The take is discarded."),
    "sendDrawing": send_drawing,
    "instruments": lambda: {"instruments": INSTRUMENTS},
    "sendInstrument": lambda: {"instrumentTakeId": new_id()},
    "playInstrument": dict,
    "stopInstrument": dict,
}

MISBEHAVIOURS = {"crashes": lambda: sys.exit(1), "chats": lambda: print("Connecting"), "hangs": lambda: time.sleep(600)}
MISBEHAVIOURS.get(request.get("misbehaves"), dict)()

answer = {"ok": True, **OPERATIONS[request["op"]]()}
os.makedirs(state_folder, exist_ok=True)
with open(state_file, "w") as file:
    json.dump(state, file)
print(json.dumps(answer))
