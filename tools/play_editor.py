#!/usr/bin/python3
"""Plays an editor: opens a Word document in LibreOffice, makes tracked changes and comments, and saves a copy.

    play_editor.py DOCUMENT COPY [EDITS [NAME]]

EDITS is a JSON file with a list of edits. Each names its paragraph by words that stand in it ("at"), and which of several
that is ("nth", from 0), as the document was before any edit:

    {"do": "replace", "at": …, "old": …, "new": …}     {"do": "split", "at": …, "before": words}
    {"do": "join", "at": …}  (with the next one)       {"do": "cut", "at": …, "count": paragraphs}
    {"do": "add", "at": …, "text": …}  (behind it)     {"do": "move", "at": …, "behind": words}
    {"do": "comment", "at": …, "text": …}              {"do": "chapter", "at": …, "title": …, "text": …, "picture": file}

It needs the Python for which LibreOffice's bridge is installed: Debian's own.
"""

import functools
import json
import pathlib
import subprocess
import sys
import tempfile
import time

import uno
from com.sun.star.awt import Size
from com.sun.star.beans import PropertyValue
from com.sun.star.connection import NoConnectException
from com.sun.star.lang import DisposedException
from com.sun.star.text.ControlCharacter import PARAGRAPH_BREAK
from com.sun.star.text.TextContentAnchorType import AS_CHARACTER


def properties(**values):
    return tuple(PropertyValue(Name=name, Value=value) for name, value in values.items())


def url_of(path):
    return pathlib.Path(path).resolve().as_uri()


class Editor:
    def __init__(self, office, document, name):
        self.name = name
        self.office = office
        self.document = document
        self.text = document.Text

    @functools.cached_property
    def paragraphs(self):
        return [(item, item.String) for item in self.text if item.supportsService("com.sun.star.text.Paragraph")]

    def find(self, words, nth=0):
        return [paragraph for paragraph, text in self.paragraphs if words in text][nth]

    def words(self, paragraph, words):
        search = self.document.createSearchDescriptor()
        search.SearchString = words
        search.SearchCaseSensitive = True
        return self.document.findNext(paragraph.Start, search)

    def replace(self, paragraph, old, new):
        self.words(paragraph, old).String = new

    def split(self, paragraph, before):
        self.text.insertControlCharacter(self.words(paragraph, before).Start, PARAGRAPH_BREAK, False)

    def join(self, paragraph):
        self.text.insertString(paragraph.End, " ", False)
        cursor = self.text.createTextCursorByRange(paragraph.End)
        cursor.goRight(1, True)
        cursor.String = ""

    def cut(self, paragraph, count=1):
        cursor = self.text.createTextCursorByRange(paragraph.Start)
        for _ in range(count):
            if not cursor.gotoNextParagraph(True):
                cursor.gotoEndOfParagraph(True)
        cursor.String = ""

    def add(self, paragraph, text, style="Standard"):
        cursor = self.text.createTextCursorByRange(paragraph.End)
        for line in text.split("\n"):
            self.text.insertControlCharacter(cursor, PARAGRAPH_BREAK, False)
            cursor.ParaStyleName = style
            self.text.insertString(cursor, line, False)
        return cursor

    def move(self, paragraph, behind):
        self.add(self.find(behind), paragraph.String)
        self.cut(paragraph)

    def comment(self, paragraph, text):
        comment = self.document.createInstance("com.sun.star.text.textfield.Annotation")
        comment.Author = self.name
        comment.Content = text
        cursor = self.text.createTextCursorByRange(paragraph.Start)
        cursor.gotoEndOfParagraph(True)
        self.document.RecordChanges = False
        self.text.insertTextContent(cursor, comment, True)
        self.document.RecordChanges = True

    def chapter(self, paragraph, title, text, picture):
        cursor = self.add(self.add(paragraph, title, "Heading 1"), text + "\n")
        image = self.document.createInstance("com.sun.star.text.TextGraphicObject")
        image.Graphic = service(self.office, "com.sun.star.graphic.GraphicProvider").queryGraphic(properties(URL=url_of(picture)))
        image.AnchorType = AS_CHARACTER
        image.Size = Size(3000, 3000)
        self.text.insertTextContent(cursor, image, False)


def service(office, name):
    return office.ServiceManager.createInstanceWithContext(name, office)


def connect(pipe, process):
    resolver = service(uno.getComponentContext(), "com.sun.star.bridge.UnoUrlResolver")
    while process.poll() is None:
        try:
            return resolver.resolve(f"uno:pipe,name={pipe};urp;StarOffice.ComponentContext")
        except NoConnectException:
            time.sleep(0.1)
    sys.exit("LibreOffice did not start.")


def sign_in(office, name):
    settings = service(office, "com.sun.star.configuration.ConfigurationProvider")
    access = "com.sun.star.configuration.ConfigurationUpdateAccess"
    user = settings.createInstanceWithArguments(access, properties(nodepath="/org.openoffice.UserProfile/Data"))
    user.givenname, _, user.sn = name.partition(" ")
    user.commitChanges()


def mark_up(office, desktop, source, target, edits, name):
    sign_in(office, name)
    document = desktop.loadComponentFromURL(url_of(source), "_blank", 0, properties(Hidden=True))
    document.RecordChanges = True
    editor = Editor(office, document, name)
    paragraphs = [editor.find(edit.pop("at"), edit.pop("nth", 0)) for edit in edits]
    for paragraph, edit in zip(paragraphs, edits):
        getattr(editor, edit.pop("do"))(paragraph, **edit)
    document.storeToURL(url_of(target), properties(FilterName="MS Word 2007 XML"))
    document.close(True)


def main(source, target, edits=None, name="Mara Lind"):
    with tempfile.TemporaryDirectory() as profile:
        pipe = pathlib.Path(profile).name
        options = ["--headless", "--norestore", f"-env:UserInstallation={url_of(profile)}", f"--accept=pipe,name={pipe};urp;"]
        with subprocess.Popen(["soffice", *options]) as process:
            office = connect(pipe, process)
            desktop = service(office, "com.sun.star.frame.Desktop")
            try:
                mark_up(office, desktop, source, target, json.loads(pathlib.Path(edits).read_text("utf-8")) if edits else [], name)
            finally:
                try:
                    desktop.terminate()
                except DisposedException:
                    pass  # it ended before it could answer


if __name__ == "__main__":
    if len(sys.argv) not in (3, 4, 5):
        sys.exit(__doc__)
    main(*sys.argv[1:])
