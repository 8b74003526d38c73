"""Stands in for the board server: frames are the HTML files of a page's folder, ink is a JSON file beside them."""
import hashlib
import json
import os
import re
import signal
import socketserver
import threading
from http.server import BaseHTTPRequestHandler
from pathlib import Path
from urllib.parse import parse_qs, urlsplit

LIBRARY = Path(os.environ.get("WHITEBOARD_DIR") or Path.home() / "Whiteboard")
PORT = int(os.environ.get("WHITEBOARD_PORT") or 8789)
HOST = f"127.0.0.1:{PORT}"
VERSION = hashlib.md5(Path(__file__).read_bytes()).hexdigest()[:10]
PAGE_NAME = re.compile(r"([A-Za-z0-9][A-Za-z0-9 _-]{0,47})?")
writing = threading.Lock()


def ink_of(folder):
    file = folder / ".ink.json"
    return json.loads(file.read_text()) if file.exists() else []


def change_ink(folder, change):
    with writing:
        ink = change(ink_of(folder))
        (folder / ".ink.tmp").write_text(json.dumps(ink))
        (folder / ".ink.tmp").replace(folder / ".ink.json")
    return {"ink": ink}


class Board(BaseHTTPRequestHandler):
    def answer(self):
        page = self.headers.get("X-Whiteboard-Sheet", "")
        is_write = self.command == "POST"
        if self.headers["Host"] != HOST or (is_write and self.headers["Origin"] != f"http://{HOST}"):
            return 403, {"error": "Not from this board."}
        if not PAGE_NAME.fullmatch(page):
            return 400, {"error": "No such page."}
        folder = LIBRARY / page
        folder.mkdir(parents=True, exist_ok=True)
        address = urlsplit(self.path)
        route = f"{self.command} {address.path}"
        body = json.loads(self.rfile.read(int(self.headers["Content-Length"]))) if is_write else {}
        # In the order of their coming, so that none moves when another is added.
        frames = [file.name for file in sorted(folder.glob("*.html"), key=lambda file: file.stat().st_mtime_ns)]

        if route == "GET /api/ping":
            return 200, {"app": "whiteboard", "pid": os.getpid(), "version": VERSION}
        if route == "GET /api/items":
            pages = sorted(entry.name for entry in LIBRARY.iterdir() if entry.is_dir())
            return 200, {"folder": str(LIBRARY), "pages": pages, "frames": frames}
        if route == "GET /api/frame":
            [name] = parse_qs(address.query).get("file", [""])
            return (200, {"html": (folder / name).read_text()}) if name in frames else (404, {"error": "No such frame."})
        if route == "GET /api/ink":
            return 200, {"ink": ink_of(folder)}
        if route == "POST /api/ink":
            mark = {**body, "by": self.headers.get("X-Whiteboard-By", "person")}
            return 200, change_ink(folder, lambda ink: [*ink, mark])
        if route == "POST /api/undo":
            return 200, change_ink(folder, lambda ink: ink[:-1])
        return 404, {"error": "No such route."}

    def do_GET(self):
        status, body = self.answer()
        self.send_response(status)
        self.send_header("Content-Type", "application/json")
        self.end_headers()
        self.wfile.write(json.dumps(body).encode())

    do_POST = do_GET

    def log_message(self, *_):
        pass


class Server(socketserver.ThreadingTCPServer):
    allow_reuse_address = True
    daemon_threads = True


def finish(*_):
    with writing:
        os._exit(0)


def serve():
    signal.signal(signal.SIGTERM, finish)
    Server(("127.0.0.1", PORT), Board).serve_forever()


if __name__ == "__main__":
    serve()
