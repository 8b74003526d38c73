"""Stands in for the shell client with which agents read and draw on a project's board."""
import argparse
import json
import sys
from http.client import HTTPConnection
from pathlib import Path
from urllib.parse import urlencode


def numbers(text):
    return [float(number) for number in text.split(",")]


parser = argparse.ArgumentParser()
for option in ("--port", "--client", "--page"):
    parser.add_argument(option, required=True)
commands = parser.add_subparsers(dest="command", required=True)
commands.add_parser("list")
commands.add_parser("ink")
commands.add_parser("read").add_argument("file")
draw = commands.add_parser("draw")
draw.add_argument("--text")
draw.add_argument("--at", type=numbers, default=[40, 40])
draw.add_argument("--arrow", type=numbers)
draw.add_argument("--on")
add = commands.add_parser("add")
add.add_argument("--title", required=True)
add.add_argument("--file", required=True)
args = parser.parse_args()


def ask(path, body=None):
    headers = {
        "X-Whiteboard-By": "agent",
        "x-nuvro-board-client": args.client,
        "X-Whiteboard-Sheet": "" if args.page.lower() == "main" else args.page,
    }
    if body:
        headers.update({"Origin": f"http://127.0.0.1:{args.port}", "Content-Type": "application/json"})
    connection = HTTPConnection("127.0.0.1", int(args.port), timeout=30)
    connection.request("POST" if body else "GET", path, body and json.dumps(body), headers)
    response = connection.getresponse()
    answer = json.load(response)
    return answer if response.status == 200 else sys.exit(answer["error"])


if args.command == "list":
    print("\n".join(ask("/api/items")["frames"]))
elif args.command == "read":
    print(ask("/api/frame?" + urlencode({"file": args.file}))["html"])
elif args.command == "ink":
    print(json.dumps(ask("/api/ink")["ink"]))
elif args.command == "add":
    print(ask("/nuvro/frame", {"title": args.title, "html": Path(args.file).read_text()})["file"])
else:
    mark = {"kind": "arrow", "points": args.arrow} if args.arrow else {"kind": "note", "points": args.at, "text": args.text}
    ask("/api/ink", {**mark, "on": args.on})
    print("Drawn.")
