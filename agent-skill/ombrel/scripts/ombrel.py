#!/usr/bin/env python3
"""Searches the user's knowledge pages through the running Ombrel."""

import argparse
import json
import os
import sys
import urllib.error
import urllib.request

FOLDER = os.path.join(os.path.expanduser("~"), ".ombrel")
NOT_RUNNING = "Ombrel isn't running. Open it, then search again."


def search(query, wiki):
    with open(os.path.join(FOLDER, "app.endpoint.json"), encoding="utf-8") as file:
        endpoint = json.load(file)
    body = {"query": query, **({"wiki": wiki} if wiki else {})}
    request = urllib.request.Request(
        endpoint["url"] + "/v1/search",
        data=json.dumps(body).encode(),
        headers={"Authorization": "Bearer " + endpoint["token"], "Content-Type": "application/json"},
    )
    # The address is on this computer, so no proxy may see the question.
    opener = urllib.request.build_opener(urllib.request.ProxyHandler({}))
    with opener.open(request, timeout=60) as response:
        return json.load(response)["hits"]


def main():
    parser = argparse.ArgumentParser(description=__doc__)
    parser.add_argument("query", nargs="+")
    parser.add_argument("--wiki", help="search only this wiki")
    given = parser.parse_args()
    try:
        hits = search(" ".join(given.query), given.wiki)
    except urllib.error.HTTPError as error:
        sys.exit("Ombrel refused the search: " + json.load(error).get("error", str(error.code)))
    except (OSError, ValueError, KeyError):
        sys.exit(NOT_RUNNING)
    for hit in hits:
        print("## " + hit["title"])
        print(os.path.join(FOLDER, "wiki", hit["wiki"], hit["relPath"]))
        print(hit["snippet"].strip() + "\n")
    if not hits:
        print("No page fits.")


if __name__ == "__main__":
    main()
