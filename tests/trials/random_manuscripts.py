#!/usr/bin/env python3
"""Writes manuscripts as ordinary authors do, starts a book from each, and says where it isn't the book that was meant.

usage: random_manuscripts.py BUILD [COUNT [FIRST]] [--before OLD_BUILD] [--keep FOLDER] [--known LIST [--write]]
BUILD is the folder of the built programs (build/release). Each number is an author with habits of their own, and always writes the
same manuscript. With --before, an older state of the program reads what is wrong, too, and only what it had right counts as a fault.
With --keep, the manuscripts stay in FOLDER. With --known, only a number that isn't in the LIST may not be wrong, nor one in it be right;
--write brings the list up to date.

A book is right if its sections stand in order with their titles, if each line of the text comes once and in order (of verse and
lists, too), and if subtitle and dedication are where a book has them. Title page, rights and contents are the program's own.
Printed are the wrong books, each with what came for what was meant and with its author's habits, and how often each habit goes wrong."""
import argparse, difflib, html, io, itertools, os, pathlib, random, re, struct, subprocess, sys, tempfile, textwrap, zipfile, zlib
from collections import Counter
from concurrent.futures import ThreadPoolExecutor

import known_faults
from finished_book import OPENING_PAGES, Page, Section, difference, plain, words

AT_ONCE = 4
NAMES = 'Adam Anna Clara Daniel David Emma Eva Ida Jonas Laura Leo Lisa Martin Nina Ruth Samuel Sara Simon Thomas Vera'.split()
# What authors write in each language: of each [key] the choices, or what belongs together.
WORDS = '''\
[language] en [title] The Storm [author] Helen Marsh [deeds] went down to the harbour | counted the lamps along the shore | closed the door without a word | waited for the ferry until noon |
wrote a letter and burned it | sold the boat in the spring | heard the bells of the old church | knew nothing of the storm [and] and [speech] “Where are you, {}?” |
“Here, by the window, {}.” | “Nobody came, {}.” | “Is it far, {}?” [titles] The Ferry | A Lamp in the Window | Noon | Snow | The Mill | What the Baker Knew | Two Brothers | Rain on the Roof |
The Second Boat | The Long Way Home | Ice | A Coat for Winter | The Empty House | Old Friends [dishes] Apple Pie | Onion Soup | Rye Bread | Lemon Bars | Plum Jam | Fish Stew | Potato Salad
[food] 200 g flour | 2 eggs | a pinch of salt | 3 apples | 100 g butter [chapter] Chapter {} [kinds] A Novel | Stories | Poems | Recipes | A Handbook | A Memoir | A Diary | Letters
[front] Prologue | Introduction | Foreword [back] Epilogue | Acknowledgments | About the Author [contents] Contents [dedication] For my mother | For Tom [motto] The sea gives nothing back. |
Jules Carter [rights] Copyright © 2024 {} | All rights reserved. [recipe] Ingredients | Method [guide] Exercise | Questions | Tips [introduction] Who Is It For? | How to Use This Book |
What You Need [day] {} May 1944 [letter] Whitby | Dear Tom, | With love, | Anna [photo] The harbour in 1920 | The old mill
[language] de [title] Der Sturm [author] Helene Marx [deeds] ging hinunter zum Hafen | zählte die Lampen am Ufer | schloss die Tür ohne ein Wort | wartete bis zum Mittag auf die Fähre |
schrieb einen Brief und verbrannte ihn | verkaufte das Boot im Frühling | hörte die Glocken der alten Kirche | wusste nichts von dem Sturm [and] und [speech] „Wo bist du, {}?“ |
„Hier, am Fenster, {}.“ | „Niemand ist gekommen, {}.“ | „Ist es weit, {}?“ [titles] Die Fähre | Eine Lampe im Fenster | Mittag | Schnee | Die Mühle | Was der Bäcker wusste | Zwei Brüder |
Regen auf dem Dach | Das zweite Boot | Der lange Weg nach Hause | Eis | Ein Mantel für den Winter | Das leere Haus | Alte Freunde [dishes] Apfelkuchen | Zwiebelsuppe | Roggenbrot |
Zitronenschnitten | Pflaumenmus | Fischeintopf | Kartoffelsalat [food] 200 g Mehl | 2 Eier | eine Prise Salz | 3 Äpfel | 100 g Butter [chapter] Kapitel {} [kinds] Roman | Erzählungen |
Gedichte | Rezepte | Ein Handbuch | Erinnerungen | Ein Tagebuch | Briefe [front] Prolog | Einleitung | Vorwort [back] Epilog | Danksagung | Über die Autorin [contents] Inhalt
[dedication] Für meine Mutter | Für Thomas [motto] Das Meer gibt nichts zurück. | Julius Karst [rights] Copyright © 2024 {} | Alle Rechte vorbehalten. [recipe] Zutaten | Zubereitung
[guide] Übung | Fragen | Tipps [introduction] Für wen ist dieses Buch? | Wie man dieses Buch benutzt | Was Sie brauchen [day] {}. Mai 1944 [letter] Husum | Lieber Thomas, | Deine | Anna
[photo] Der Hafen im Jahr 1920 | Die alte Mühle
[language] fr [title] La Tempête [author] Hélène Marchand [deeds] descendit vers le port | compta les lampes le long du rivage | ferma la porte sans un mot | attendit le bac jusqu'à midi |
écrivit une lettre et la brûla | vendit le bateau au printemps | entendit les cloches de la vieille église | ne savait rien de la tempête [and] et [speech] — Où es-tu, {} ? |
— Ici, près de la fenêtre, {}. | — Personne n'est venu, {}. | — C'est loin, {} ? [titles] Le Bac | Une lampe à la fenêtre | Midi | Neige | Le Moulin | Ce que savait le boulanger |
Deux frères | La pluie sur le toit | Le second bateau | Le long chemin | Glace | Un manteau pour l'hiver | La maison vide | De vieux amis [dishes] Tarte aux pommes | Soupe à l'oignon |
Pain de seigle | Carrés au citron | Confiture de prunes | Ragoût de poisson | Salade de pommes de terre [food] 200 g de farine | 2 œufs | une pincée de sel | 3 pommes | 100 g de beurre
[chapter] Chapitre {} [kinds] Roman | Nouvelles | Poèmes | Recettes | Un guide | Récit | Journal | Lettres [front] Prologue | Introduction | Préface [back] Épilogue | Remerciements |
À propos de l'autrice [contents] Table des matières [dedication] À ma mère | Pour Thomas [motto] La mer ne rend rien. | Jules Carnot [rights] Copyright © 2024 {} | Tous droits réservés.
[recipe] Ingrédients | Préparation [guide] Exercice | Questions | Conseils [introduction] À qui s'adresse ce livre ? | Comment utiliser ce livre | Ce qu'il vous faut [day] {} mai 1944
[letter] Honfleur | Cher Thomas, | Je t'embrasse, | Anne [photo] Le port en 1920 | Le vieux moulin
[language] es [title] La tormenta [author] Elena Marqués [deeds] bajó hasta el puerto | contó las lámparas de la orilla | cerró la puerta sin decir palabra |
esperó la barca hasta el mediodía | escribió una carta y la quemó | vendió el barco en primavera | oyó las campanas de la vieja iglesia | no sabía nada de la tormenta [and] y
[speech] —¿Dónde estás, {}? | —Aquí, junto a la ventana, {}. | —No vino nadie, {}. | —¿Está lejos, {}? [titles] La barca | Una lámpara en la ventana | Mediodía | Nieve | El molino |
Lo que sabía el panadero | Dos hermanos | Lluvia en el tejado | El segundo barco | El largo camino a casa | Hielo | Un abrigo para el invierno | La casa vacía | Viejos amigos
[dishes] Tarta de manzana | Sopa de cebolla | Pan de centeno | Barritas de limón | Mermelada de ciruela | Guiso de pescado | Ensalada de patatas [food] 200 g de harina | 2 huevos |
una pizca de sal | 3 manzanas | 100 g de mantequilla [chapter] Capítulo {} [kinds] Novela | Cuentos | Poemas | Recetas | Un manual | Memorias | Diario | Cartas [front] Prólogo | Introducción |
Prefacio [back] Epílogo | Agradecimientos | Sobre la autora [contents] Índice [dedication] A mi madre | Para Tomás [motto] El mar no devuelve nada. | Julio Carrión
[rights] Copyright © 2024 {} | Todos los derechos reservados. [recipe] Ingredientes | Preparación [guide] Ejercicio | Preguntas | Consejos [introduction] ¿Para quién es este libro? |
Cómo usar este libro | Lo que necesitas [day] {} de mayo de 1944 [letter] Cudillero | Querido Tomás: | Un abrazo, | Ana [photo] El puerto en 1920 | El viejo molino
[language] it [title] La tempesta [author] Elena Marchi [deeds] scese fino al porto | contò le lampade lungo la riva | chiuse la porta senza una parola |
aspettò il traghetto fino a mezzogiorno | scrisse una lettera e la bruciò | vendette la barca in primavera | sentì le campane della vecchia chiesa | non sapeva nulla della tempesta [and] e
[speech] «Dove sei, {}?» | «Qui, vicino alla finestra, {}.» | «Non è venuto nessuno, {}.» | «È lontano, {}?» [titles] Il traghetto | Una lampada alla finestra | Mezzogiorno | Neve |
Il mulino | Quello che sapeva il fornaio | Due fratelli | Pioggia sul tetto | La seconda barca | La lunga strada di casa | Ghiaccio | Un cappotto per l'inverno | La casa vuota | Vecchi amici
[dishes] Torta di mele | Zuppa di cipolle | Pane di segale | Quadrotti al limone | Marmellata di prugne | Zuppa di pesce | Insalata di patate [food] 200 g di farina | 2 uova |
un pizzico di sale | 3 mele | 100 g di burro [chapter] Capitolo {} [kinds] Romanzo | Racconti | Poesie | Ricette | Un manuale | Memorie | Diario | Lettere [front] Prologo | Introduzione |
Prefazione [back] Epilogo | Ringraziamenti | L'autrice [contents] Indice [dedication] A mia madre | Per Tommaso [motto] Il mare non restituisce nulla. | Giulio Carta
[rights] Copyright © 2024 {} | Tutti i diritti riservati. [recipe] Ingredienti | Preparazione [guide] Esercizio | Domande | Consigli [introduction] Per chi è questo libro? |
Come usare questo libro | Che cosa ti serve [day] {} maggio 1944 [letter] Camogli | Caro Tommaso, | Con affetto, | Anna [photo] Il porto nel 1920 | Il vecchio mulino
[language] pt [title] A tempestade [author] Helena Marques [deeds] desceu até ao porto | contou as lâmpadas ao longo da margem | fechou a porta sem dizer nada |
esperou pela barca até ao meio-dia | escreveu uma carta e queimou-a | vendeu o barco na primavera | ouviu os sinos da velha igreja | não sabia nada da tempestade [and] e
[speech] — Onde estás, {}? | — Aqui, junto à janela, {}. | — Não veio ninguém, {}. | — É longe, {}? [titles] A barca | Uma lâmpada na janela | Meio-dia | Neve | O moinho |
O que o padeiro sabia | Dois irmãos | Chuva no telhado | O segundo barco | O longo caminho para casa | Gelo | Um casaco para o inverno | A casa vazia | Velhos amigos [dishes] Tarte de maçã |
Sopa de cebola | Pão de centeio | Barras de limão | Doce de ameixa | Caldeirada de peixe | Salada de batata [food] 200 g de farinha | 2 ovos | uma pitada de sal | 3 maçãs | 100 g de manteiga
[chapter] Capítulo {} [kinds] Romance | Contos | Poemas | Receitas | Um manual | Memórias | Diário | Cartas [front] Prólogo | Introdução | Prefácio [back] Epílogo | Agradecimentos |
Sobre a autora [contents] Sumário [dedication] À minha mãe | Para o Tomás [motto] O mar não devolve nada. | Júlio Carvalho [rights] Copyright © 2024 {} | Todos os direitos reservados.
[recipe] Ingredientes | Preparação [guide] Exercício | Perguntas | Conselhos [introduction] Para quem é este livro? | Como usar este livro | Aquilo de que precisa [day] {} de maio de 1944
[letter] Sintra | Querido Tomás, | Um abraço, | Ana [photo] O porto em 1920 | O velho moinho
'''
LANGUAGES = {text[:2]: {key: parts.strip().split(' | ') for key, parts in re.findall(r'\[(\w+)\]([^[]*)', text.replace('\n', ' '))}
    for text in WORDS.split('[language] ')[1:]}

CENTRED, BOLD, LARGE = '<w:jc w:val="center"/>', '<w:b/>', '<w:sz w:val="32"/>'
MARKS = {  # how Word shows a heading: the properties of its paragraph and of its letters
    'Heading 1': ('<w:pStyle w:val="Heading1"/>', ''), 'Heading 2': ('<w:pStyle w:val="Heading2"/>', ''), 'Word\'s “Title”': ('<w:pStyle w:val="Title"/>', ''),
    'bold': ('', BOLD), 'bold and centred': (CENTRED, BOLD), 'larger type': ('', BOLD + LARGE), 'capitals': ('', ''), 'plain lines': ('', '')}
INNER_MARKS = {  # by the mark of the chapters: what stands out less, or by a style
    'Heading 1': {'Heading 2': 3, 'bold': 1}, 'Word\'s “Title”': {'Heading 1': 2, 'Heading 2': 1, 'bold': 1}, 'Markdown headings': {'Markdown headings': 1},
    'bold': {'Heading 2': 1}, 'bold and centred': {'Heading 2': 1, 'bold': 1}, 'larger type': {'Heading 1': 1, 'Heading 2': 2, 'bold': 2}}
CHAPTER_MARKS = {
    'Word': {'Heading 1': 10, 'Word\'s “Title”': 2, 'bold': 4, 'bold and centred': 3, 'larger type': 3, 'capitals': 1, 'plain lines': 2},
    'text file': {'plain lines': 3, 'capitals': 1}, 'Markdown': {'Markdown headings': 1}}
KINDS = {'novel': 8, 'stories': 2, 'poems': 2, 'cookbook': 2, 'guide': 3, 'memoir': 2, 'diary': 1, 'letters': 1, 'novel told by turns': 1}
NUMBERED = {  # the lines above a chapter: {0} is “Chapter 1”, {1} the name, {2} the number
    'titles alone': (4, '{1}'), 'numbers alone': (2, '{2}'), '“Chapter 1” alone': (3, '{0}'),
    'number and title in one line': (3, '{0}: {1}'), 'number and title in two lines': (2, '{0}\n{1}')}


class Author:
    """Writes one manuscript, each piece of text with its look, and notes the book that is meant by it."""
    may_be_title_or_text = ()  # lines that are right in either

    def __init__(self, number):
        self.chance, self.habits, self.written, self.sections = random.Random(number), {}, [], [Section(None, [''])]
        self.format = self.pick('{}', {'Word': 14, 'text file': 4, 'Markdown': 2})
        language = self.pick('in “{}”', {'en': 12, 'de': 2, 'fr': 1, 'es': 1, 'it': 1, 'pt': 1})
        self.is_english, self.said = language == 'en', LANGUAGES[language]
        self.title, self.name, self.subtitle, self.dedication = self.said['title'][0], self.said['author'][0], '', ''
        deeds = [f'{name} {deed}' for name in NAMES for deed in self.said['deeds']]
        self.deeds = itertools.cycle(self.chance.sample(deeds, len(deeds)))  # no line comes back soon
        self.kind = self.pick('{}', KINDS)
        self.mark = self.pick('chapters in {}', CHAPTER_MARKS[self.format])
        self.inner = self.kind in ('cookbook', 'guide', 'memoir') and self.mark in INNER_MARKS and self.chance.random() < .8 \
            and self.pick('headings inside chapters in {}', INNER_MARKS[self.mark])
        self.new_page = self.format == 'Word' and self.has('chapters on new pages', .5)
        self.soft = self.format == 'Word' and self.has('soft line ends in verse', .3)
        self.spaced = self.format == 'Word' and self.has('an empty line behind each paragraph', .15)
        self.cut = self.format == 'text file' and self.has('paragraphs cut at 72 letters', .25)
        self.long = not self.cut and self.has('long lines in verse', .3)
        self.scene = '***' if self.spaced or self.format == 'Markdown' else self.pick('scenes parted by {}', {'***': 4, '#': 2, 'a gap': 3}).replace('a gap', '')
        planned = self.plan()
        if self.format != 'Markdown':
            self.write_first_pages([heading for _, heading, *_ in planned])
        for section, heading, *writers in planned:
            self.sections.append(section)
            lines = '\n'.join(heading)
            self.written += [('new page' if self.new_page else 'gap', ''), ('heading', lines.upper() if self.mark == 'capitals' else lines)]
            for write in writers:
                write()

    def pick(self, habit, choices):
        choice = self.chance.choices(list(choices), list(choices.values()))[0]
        self.habits[habit.format(choice)] = True
        return choice

    def has(self, habit, share):
        return self.chance.random() < share and self.habits.setdefault(habit, True)

    def write(self, look, text):
        self.written.append((look, text))
        self.sections[-1].lines += text.splitlines()

    def clauses(self, count):
        return f', {self.said["and"][0]} '.join(next(self.deeds) for _ in range(count))

    def sentences(self, count):
        return [f'{self.clauses(self.chance.randint(1, 2))}.' for _ in range(count)]

    def write_prose(self):
        for _ in range(self.chance.randint(3, 8)):
            for line in self.chance.sample(self.said['speech'], self.chance.choice([0, 0, 0, 1, 2, 4])):
                self.write('text', line.format(self.chance.choice(NAMES)))
            self.write('text', ' '.join(self.sentences(self.chance.randint(2, 7))))

    def write_verse(self):
        for _ in range(self.chance.randint(1, 4)):
            self.write('verse', '\n'.join(self.clauses(1 + self.long) for _ in range(self.chance.choice([2, 3, 4, 4]))))

    def write_letter(self):
        _, greeting, end, name = self.said['letter']
        self.write('text', greeting)
        self.write_prose()
        self.write('lines', f'{end}\n{name}')

    def food(self):
        return 'list', '\n'.join(self.chance.sample(self.said['food'], self.chance.randint(2, 5)))

    def write_photograph(self):
        self.written.append(('picture', ''))
        self.write('caption', self.chance.choice(self.said['photo']))

    def write_chapter(self):
        self.write_prose()
        for _ in range(self.chance.randint(0, 2)):
            match self.chance.choice(['scene'] * 5 + ['song', 'song', 'letter', 'timeline', 'list', 'quotation', 'photograph']):
                case 'scene':
                    self.written.append(('scene', self.scene))
                case 'song':
                    self.write_verse()
                case 'letter':
                    self.write('text', f'{self.said["letter"][0]}, {self.said["day"][0].format(9)}')
                    self.write_letter()
                case 'timeline' if not self.cut:
                    self.write('lines', '\n'.join(f'{year} {self.clauses(2)}' for year in (1944, 1951, 1963)))
                case 'list':
                    self.write(*self.food())
                case 'quotation':
                    self.write('quotation', self.sentences(1)[0])
                case 'photograph' if self.format == 'Word':
                    self.write_photograph()
            self.write_prose()

    def write_recipe(self):
        method = self.chance.choice([('text', ' '.join(self.sentences(4))), ('steps', '\n'.join(self.sentences(3)))])
        for heading, part in zip(self.said['recipe'], (self.food(), method)):
            if self.inner:
                self.write('inner', heading)
            self.write(*part)

    def write_under(self, headings):
        for heading in headings:
            self.write('inner', heading)
            self.write_prose()

    def plan(self):
        """Each section with the lines above it and what writes its text."""
        count, titles = self.chance.randint(4, 7), self.chance.sample(self.said['titles'], 14)
        days = [self.said['day'][0].format(day) for day in sorted(self.chance.sample(range(1, 32), count))]
        names = {'cookbook': self.said['dishes'], 'diary': days, 'letters': [f'{self.said["letter"][0]}, {day}' for day in days],
            'novel told by turns': self.chance.sample(NAMES, 2) * 4}.get(self.kind, titles)[:count]
        self.numbered = self.pick('{}', {how: share for how, (share, _) in NUMBERED.items()}) if self.kind in ('novel', 'guide', 'memoir') else 'titles alone'
        same = self.kind == 'guide' and self.inner and self.has('the same headings in each chapter', .7) and self.chance.sample(self.said['guide'], 2)
        begun = count > 5 and self.mark in ('Heading 1', 'Markdown headings') and self.has('first chapters without text', .15)
        write = {'cookbook': self.write_recipe, 'letters': self.write_letter, 'poems': self.write_verse, 'diary': self.write_prose}.get(self.kind, self.write_chapter)
        planned = []
        for number, name in enumerate(names, 1):
            chapter = self.said['chapter'][0].format(number)
            heading = NUMBERED[self.numbered][1].format(chapter, name, number).splitlines()
            kind, writers = 'chapter', [write]
            if begun and number < 3:  # a title alone may also name a part
                kind, writers = None, [self.write_photograph] * (self.format == 'Word' and number % 2)
            elif self.inner and self.kind != 'cookbook':
                writers.append(lambda headings=same or titles[-number:][:1]: self.write_under(headings))
            planned.append((Section(kind, [name, f'{chapter} {name}'] if name in heading[-1] else ['', heading[0]]), heading, *writers))

        for_novel, for_others = .3 * (self.kind == 'novel'), .45 * (self.kind in ('guide', 'cookbook', 'memoir', 'stories'))
        shares = {'prologue': for_novel, 'introduction': for_others, 'foreword': .12, 'epilogue': for_novel, 'acknowledgments': .25, 'about the author': .2}
        for habit, name in zip(shares, self.said['front'] + self.said['back']):
            if self.has(habit, shares[habit]):
                with_headings = habit == 'introduction' and self.kind == 'guide' and self.inner and self.has('introduction with headings', .6)
                page = Section('page', [name]), [name], self.write_prose, *[lambda: self.write_under(self.said['introduction'])] * with_headings
                planned.insert(0 if name in self.said['front'] else len(planned), page)
        return planned

    def write_first_pages(self, headings):
        pages, own, contents = [], [], []
        if self.has('half title', .1):
            pages.append([('centred', self.title)])
        if self.has('title page', .75):
            title, author = ('book title', self.title), ('centred', self.chance.choice(['', 'by ' * self.is_english]) + self.name)
            kind = 'centred', self.said['kinds'][list(KINDS).index(self.kind) % 8]
            orders = {'title, author': (title, author), 'title, kind, author': (title, kind, author), 'title, author, kind': (title, author, kind),
                'author, title': (author, title), 'author, title, kind': (author, title, kind)}
            pages.append(orders[self.pick('title page: {}', dict(zip(orders, (6, 3, 1, 0, 0) if self.is_english else (2, 1, 1, 2, 4))))])
            self.subtitle = kind[1] if kind in pages[-1] else ''
        if self.has('rights', .25):
            pages.append([('text', line.format(self.name)) for line in self.said['rights']])
        if self.has('dedication', .3):
            self.dedication = self.chance.choice(self.said['dedication'])
            own.append([('centred', self.dedication)])
        if self.has('motto', .2):
            own.append([('centred', line) for line in self.said['motto']])
        if self.numbered != 'numbers alone' and self.has('typed contents', .3):
            how = self.pick('contents {}', {'in plain lines': 2, 'with page numbers': 2,
                'as a numbered list': 4 * (self.format == 'Word' and self.numbered in ('titles alone', 'number and title in two lines'))})
            listed = [heading[-1] if how == 'as a numbered list' else ' '.join(heading) + f'\t{at * 11 + 3}' * (how == 'with page numbers') for at, heading in enumerate(headings)]
            contents = [[('contents title', self.said['contents'][0]), ('steps' if how == 'as a numbered list' else 'lines', '\n'.join(listed))]]
        self.sections[0].lines += [line for page in own for _, line in page]
        pages += self.chance.choice([own + contents, contents + own])
        end = 'many gaps' if pages and self.format == 'Word' and self.has('first pages ended by Enter', .35) else 'new page'
        self.written += [block for page in pages for block in (*page, (end, ''))]

    def save(self, folder, number):
        path = folder / f'{number}.{dict(zip(CHAPTER_MARKS, ("docx", "txt", "md")))[self.format]}'
        path.write_bytes(self.word() if self.format == 'Word' else self.typed().encode())
        (folder / f'{number} meant.txt').write_text('\n\n'.join('\n'.join([f'[{section.kind or "any"}] {section.titles[0]}', *section.lines]) for section in self.sections))
        return path

    def typed(self):
        marked = self.format == 'Markdown'
        above = marked and self.has('the book\'s title above the chapters', .3)
        parts = [f'# {self.title}'] * above
        for look, text in self.written:
            lines = text.splitlines()
            if marked and look in ('heading', 'inner'):
                parts.append(f'{"#" * (1 + above + (look == "inner"))} {": ".join(lines)}')
            elif look in ('list', 'steps'):
                parts.append('\n'.join((f'{at}. ' if look == 'steps' else '- ') + line for at, line in enumerate(lines, 1)))
            elif look in ('gap', 'new page'):
                parts += ['', ''] * (not marked)
            else:
                parts.append(textwrap.fill(text, 72) if self.cut and look == 'text' else ('  \n' if marked else '\n').join(lines))
        return '\n\n'.join(parts).strip('\n') + '\n'

    def word(self):
        body, lists = [], 1
        looks = {'heading': MARKS.get(self.mark), 'inner': MARKS.get(self.inner), 'centred': (CENTRED, ''), 'scene': (CENTRED, ''), 'caption': (CENTRED, '<w:i/>'),
            'verse': ('<w:spacing w:after="0"/>', ''), 'quotation': ('<w:ind w:left="720"/>', '<w:i/>'), 'contents title': ('', BOLD + LARGE),
            'book title': self.chance.choice([MARKS['Word\'s “Title”'], (CENTRED, BOLD + LARGE)])}
        drawn = {'new page': '<w:br w:type="page"/>', 'picture': '<w:drawing><wp:inline><wp:extent cx="3600000" cy="2400000"/><a:blip r:embed="image"/></wp:inline></w:drawing>'}

        def add(text='', paragraph='', letters=''):
            text = html.escape(text, False).replace('\n', '</w:t><w:br/><w:t>').replace('\t', '</w:t><w:tab/><w:t>')
            body.append(f'<w:p><w:pPr>{paragraph}</w:pPr>' + f'<w:r><w:rPr>{letters}</w:rPr><w:t>{text}</w:t></w:r>' * bool(text) + '</w:p>')
        for look, text in self.written:
            if look in drawn:
                body.append(f'<w:p><w:r>{drawn[look]}</w:r></w:p>')
            elif look in ('gap', 'many gaps'):
                for _ in range(12 if look == 'many gaps' else 0 if 'Style' in looks['heading'][0] else 3):
                    add()
            else:
                if look == 'verse' and '<w:t>' in body[-1]:
                    add()
                lists += look == 'steps'
                if look in ('list', 'steps'):
                    looks[look] = f'<w:pStyle w:val="ListParagraph"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="{lists if look == "steps" else 1}"/></w:numPr>', ''
                for line in [text] if look == 'verse' and self.soft else text.split('\n'):
                    add(line, *looks.get(look, ('', '')))
                if look == 'verse' or look == 'text' and self.spaced or look == 'heading' and looks[look] == ('', ''):
                    add()
        return word_file(''.join(body), lists)


def word_file(body, lists):
    schemas = 'http://schemas.openxmlformats.org'
    spaces = ' '.join(f'xmlns:{short}="{schemas}/{name}"' for short, name in (('w', 'wordprocessingml/2006/main'), ('r', 'officeDocument/2006/relationships'),
        ('a', 'drawingml/2006/main'), ('wp', 'drawingml/2006/wordprocessingDrawing')))

    def relationships(**targets):
        return f'<Relationships xmlns="{schemas}/package/2006/relationships">' + ''.join(
            f'<Relationship Id="{kind}" Type="{schemas}/officeDocument/2006/relationships/{kind}" Target="{target}"/>' for kind, target in targets.items()) + '</Relationships>'
    styles = ''.join(f'<w:style w:type="paragraph" w:styleId="{name.title().replace(" ", "")}"><w:name w:val="{name}"/><w:rPr><w:sz w:val="{size}"/></w:rPr></w:style>'
        for name, size in (('heading 1', 32), ('heading 2', 26), ('Title', 56), ('List Paragraph', 22)))
    numbering = ''.join(f'<w:abstractNum w:abstractNumId="{at}"><w:lvl w:ilvl="0"><w:start w:val="1"/><w:numFmt w:val="{kind}"/><w:lvlText w:val="{sign}"/></w:lvl></w:abstractNum>'
        for at, kind, sign in ((0, 'bullet', '•'), (1, 'decimal', '%1.')))
    numbering += ''.join(f'<w:num w:numId="{at}"><w:abstractNumId w:val="{int(at > 1)}"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>' for at in range(1, lists + 1))
    photo = (b'IHDR', struct.pack('>IIBBBBB', 600, 400, 8, 0, 0, 0, 0)), (b'IDAT', zlib.compress((b'\0' + b'\x80' * 600) * 400)), (b'IEND', b'')
    parts = {'document': f'<w:body>{body}</w:body>', 'styles': '<w:docDefaults><w:pPrDefault><w:pPr><w:spacing w:after="160"/></w:pPr></w:pPrDefault></w:docDefaults>' + styles, 'numbering': numbering}
    files = {f'word/{name}.xml': f'<w:{name} {spaces}>{content}</w:{name}>' for name, content in parts.items()} | {
        '[Content_Types].xml': f'<Types xmlns="{schemas}/package/2006/content-types"><Default Extension="png" ContentType="image/png"/>'
            '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' + ''.join(f'<Override PartName="/word/{name}.xml" '
            f'ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.{name.replace("document", "document.main")}+xml"/>' for name in parts) + '</Types>',
        '_rels/.rels': relationships(officeDocument='word/document.xml'),
        'word/_rels/document.xml.rels': relationships(styles='styles.xml', numbering='numbering.xml', image='photo.png'),
        'word/photo.png': b'\x89PNG\r\n\x1a\n' + b''.join(struct.pack('>I', len(part)) + kind + part + struct.pack('>I', zlib.crc32(kind + part)) for kind, part in photo)}
    data = io.BytesIO()
    with zipfile.ZipFile(data, 'w') as package:
        for name, content in files.items():
            package.writestr(name, content)
    return data.getvalue()


def faults(author, page):
    """What is wrong with a book, for its author."""
    either = {plain(line) for line in author.may_be_title_or_text}
    for section in page.sections:
        section.lines = [line for line in section.lines if line not in either]
    meant, came = author.sections[1:], [section for section in page.sections if section.kind not in OPENING_PAGES]
    for section, model in itertools.zip_longest(came, meant[:len(came)]):
        # The heading below a title stands in the title's header. It may be the second line of the title.
        end = 2 if model and ' '.join(section.titles[:2]) in map(plain, model.titles) else 1
        section.titles, section.lines = [' '.join(section.titles[:end])], section.titles[end:] + section.lines
    sections = difference(came, meant)
    lines_meant, lines_came = ([plain(line) for section in book.sections for line in section.lines] for book in (author, page))
    words_meant, words_came = (Counter(' '.join(lines + [plain(section.titles[0]) for section in chapters]).split())
        for lines, chapters in ((lines_meant, meant), (lines_came, came)))
    lost = words_meant - words_came
    changes = [change for change in difflib.SequenceMatcher(None, lines_meant, lines_came, False).get_opcodes() if change[0] != 'equal']
    opening = [line for section in page.sections if section.kind in OPENING_PAGES for line in section.lines]
    found = {
        'sections': sections,
        'words': lost and f'{lost.total()} words are not in the text ({" ".join(list(lost)[:8])})',
        'lines': not sections and not lost and '; '.join(
            f'“{textwrap.shorten(" / ".join(lines_came[c:d]), 90)}” for “{textwrap.shorten(" / ".join(lines_meant[a:b]), 90)}”' for _, a, b, c, d in changes[:2]),
        'subtitle': words(author.subtitle) != words(page.subtitle) and f'subtitle “{page.subtitle}” for “{author.subtitle}”',
        'dedication': author.dedication and plain(author.dedication) not in opening and f'no dedication “{author.dedication}”'}
    return {what: fault for what, fault in found.items() if fault}


def judge(build, author, path):
    """Starts a book from a manuscript and says what is wrong with it."""
    with tempfile.TemporaryDirectory() as home:
        for tool, *arguments in ('book', 'new', home + '/book', author.title, author.name, path), ('render_book', home + '/book', '--html', home + '/book.html'):
            done = subprocess.run([pathlib.Path(build, 'tools', tool).resolve(), *arguments], capture_output=True, text=True, env={**os.environ, 'HOME': home, 'XDG_CACHE_HOME': home})
            if done.returncode:
                return {'book': f'no book came of it: {(done.stderr or done.stdout).strip()[:200]}'}
        return faults(author, Page(pathlib.Path(home, 'book.html').read_text()))


def main(usage=__doc__, author_of=Author):
    options = argparse.ArgumentParser(usage=usage.split('usage: ')[1])
    options.add_argument('build')
    options.add_argument('count', nargs='?', type=int, default=300)
    options.add_argument('first', nargs='?', type=int, default=1)
    options.add_argument('--before')
    options.add_argument('--keep')
    known_faults.add_options(options)
    given = options.parse_args()
    having, wrong, wrong_numbers, became_wrong = Counter(), Counter(), set(), []

    with tempfile.TemporaryDirectory() as home, ThreadPoolExecutor(AT_ONCE) as side_by_side:
        folder = pathlib.Path(given.keep or home)
        folder.mkdir(parents=True, exist_ok=True)

        def read(number):
            author = author_of(number)
            path = author.save(folder, number)
            found = judge(given.build, author, path)
            before = judge(given.before, author, path) if found and given.before else found
            unknown = {'lines'} if before.keys() & {'sections', 'words'} else set()  # only compared where these are right
            return number, ['all', *author.habits], found, [what for what in found if what not in before.keys() | unknown]

        for number, habits, found, new in side_by_side.map(read, range(given.first, given.first + given.count)):
            having.update(habits)
            if found:
                wrong.update(habits)
                wrong_numbers.add(number)
                became_wrong += [f'{number} ({" and ".join(new)})'] * bool(new)
                print(f'{number}{" BECAME WRONG" * bool(new)}: {"; ".join(found.values())}', ', '.join(habits[1:]), sep='\n    ', flush=True)
    print(f'\n{given.count - wrong["all"]} of {given.count} books are right. Wrong are, by habit:')
    for habit in sorted(wrong, key=lambda habit: (-wrong[habit] / having[habit], -having[habit])):
        print(f'{100 * wrong[habit] / having[habit]:3.0f} % of {having[habit]:3}: {habit}')
    if given.before:
        print(f'\n{len(became_wrong)} became wrong:', ', '.join(became_wrong) or 'none')
    sys.exit(bool(became_wrong if given.before else known_faults.judge(given, wrong_numbers)))


if __name__ == '__main__':
    main()
