"""A book's page of HTML as a reader finds it: its sections, to be compared with those that were meant."""
import re
from dataclasses import dataclass, field
from html.parser import HTMLParser

MADE_PAGES = {'halftitle', 'titlepage', 'copyright', 'toc'}  # the program makes them for every book
OPENING_PAGES = {'dedication', 'epigraph', 'map', 'blurbs', 'also-by'}


@dataclass
class Section:
    kind: str  # of a meant one: chapter, page, or None for any
    titles: list  # any of them is right
    lines: list = field(default_factory=list)


def words(line):
    without_number = re.sub(r'^\s*\d+[.)]\s', '', line.replace('\u00ad', '').lower())  # a list counts by itself
    return re.findall(r'[^\W_]+', without_number)


def plain(line):
    return ' '.join(words(line))


class Page(HTMLParser):
    INLINE = {'a', 'b', 'cite', 'code', 'del', 'em', 'i', 'q', 's', 'small', 'span', 'strong', 'sub', 'sup', 'u'}
    EMPTY = {'br', 'hr', 'img', 'input', 'link', 'meta'}

    def __init__(self, text):
        super().__init__()
        self.sections, self.subtitle = [], ' '.join(re.findall(r'class="book-subtitle">(.*?)<', text))
        self.around, self.line = [], ''
        self.feed(text)

    def within(self, *names):
        return any(name in element for element in self.around for name in names)

    def end_line(self):
        if words(self.line) and not self.within('chapter-number', 'part-number'):
            (self.sections[-1].titles if self.within('header') else self.sections[-1].lines).append(plain(self.line))
        self.line = ''

    def handle_starttag(self, tag, attributes):
        names = [tag, *(dict(attributes).get('class') or '').split()]
        if tag not in self.INLINE or 'verse-line' in names:
            self.end_line()
        if tag not in self.EMPTY:
            self.around.append(names)
        if 'vp-section' in names and not self.within(*MADE_PAGES):
            self.sections.append(Section(names[-1], []))

    def handle_endtag(self, tag):
        if tag not in self.INLINE:
            self.end_line()
        while tag not in self.EMPTY and self.around and self.around.pop()[0] != tag:
            pass

    def handle_data(self, text):
        if self.within('vp-section') and not self.within('noteref', 'note-number', 'svg', *MADE_PAGES):
            self.line += text


def difference(came, meant):
    """Where the sections aren't those that were meant."""
    def is_meant(section, wanted):
        is_right = {'chapter': section.kind == 'chapter', 'page': section.kind not in ('chapter', 'part'), None: True}[wanted.kind]
        return is_right and words(section.titles[0]) in map(words, wanted.titles)

    def name(sections, at):
        return f'{sections[at].kind or "text"} “{sections[at].titles[0]}”' if at < len(sections) else 'the end'
    if len(came) == len(meant) and all(map(is_meant, came, meant)):
        return ''
    at = next((at for at, pair in enumerate(zip(came, meant)) if not is_meant(*pair)), min(len(came), len(meant)))
    return f'{len(came)} sections for {len(meant)}: {name(came, at)} for {name(meant, at)}'
