"""A stand-in for the engine of a local CRM. An empty crm.db is filled from the contacts.json beside it."""
import argparse
import datetime
import json
import pathlib
import sqlite3
import sys

FLAGS = "email phone company title deal status source notes tags".split()
COLUMNS = ["name", "last_contacted"] + [flag.replace("deal", "deal_size") for flag in FLAGS]

parser = argparse.ArgumentParser()
parser.add_argument("--db", default="crm.db")
commands = parser.add_subparsers(dest="command", required=True)
commands.add_parser("json")
fit = commands.add_parser("fit")
fit.add_argument("--json", action="store_true")
fit.add_argument("--limit", type=int)
for name in ("add", "update"):
    command = commands.add_parser(name)
    command.add_argument("who")
    for flag in FLAGS:
        command.add_argument("--" + flag, dest=flag.replace("deal", "deal_size"))
log = commands.add_parser("log")
for word in ("who", "type", "summary"):
    log.add_argument(word)
args = parser.parse_args()

db = sqlite3.connect(args.db, isolation_level=None)
db.row_factory = sqlite3.Row


def insert(contact):
    marks = ", ".join("?" * len(contact))
    db.execute(f"insert into contacts ({', '.join(contact)}) values ({marks})", list(contact.values()))


def change(fields):
    settings = ", ".join(column + " = ?" for column in fields)
    statement = f"update contacts set {settings} where ? in (email, name)"
    if not db.execute(statement, [*fields.values(), args.who]).rowcount:
        sys.exit("No contact matches " + args.who)


db.execute("begin immediate")
if not db.execute("select 1 from sqlite_master").fetchone():
    db.execute(f"create table contacts (id integer primary key, {', '.join(COLUMNS)})")
    for seeded in json.loads(pathlib.Path(args.db).with_name("contacts.json").read_text("utf-8")):
        insert(seeded)

given = {column: value for column, value in vars(args).items() if column in COLUMNS and value}
contacts = [dict(row) for row in db.execute("select * from contacts")]
if args.command == "json":
    print(json.dumps({"contacts": contacts, "stats": {"total": len(contacts)}}))
elif args.command == "fit":
    ranked = [
        {"contact_id": contact["id"], "fit_score": 1 - contact["id"] / 30, "why": "Orders every week"}
        for contact in contacts
        if "weekly" in (contact["tags"] or "")
    ]
    print(json.dumps({"ranked": ranked[: args.limit]}))
elif args.command == "add":
    insert({"name": args.who, **given})
    print("Added " + args.who)
else:
    change(given or {"last_contacted": datetime.date.today().isoformat()})
    print("Updated " + args.who)
db.execute("commit")
