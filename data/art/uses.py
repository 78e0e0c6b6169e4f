"""Which of the kit's code a frame is painted with, so that an edit repaints only the frames that it can change.

The code is read, not run. A top-level function, class or value uses those that it names. Where a module is handed
on as a whole, as in `model(buildings, name)`, all its names count that the frame's words or the code's texts say.
"""
import ast
import hashlib
import re
from collections import defaultdict
from functools import lru_cache

WORD = re.compile(r'[A-Za-z_]\w*')
REGISTRY = 'painters', 'PAINTERS'                           # names every painter, but a frame uses only those of its row


class Kit:
    def __init__(self, folder):
        self.code = defaultdict(list)                       # (module, name) -> statements; '' for those that define nothing
        self.imported = {}                                  # (module, name) -> (module, name), or (module, None) for a module
        self.names = defaultdict(set)
        for path in sorted(folder.glob('*.py')):
            for statement in ast.parse(path.read_bytes(), str(path)).body:
                self.read(path.stem, statement)

    def read(self, module, statement):
        if isinstance(statement, ast.ImportFrom) and statement.level:
            for alias in statement.names:
                self.imported[module, alias.asname or alias.name] = (statement.module, alias.name) if statement.module else (alias.name, None)
            return
        if isinstance(statement, (ast.Import, ast.ImportFrom)) or isinstance(statement, ast.Expr) and isinstance(statement.value, ast.Constant):
            return
        if isinstance(statement, (ast.FunctionDef, ast.ClassDef)):
            names = [statement.name]
        elif isinstance(statement, ast.Assign):
            names = [node.id for target in statement.targets for node in ast.walk(target) if isinstance(node, ast.Name)]
        else:
            names = ['']
        for name in names:
            self.code[module, name].append(statement)
            self.names[module].add(name)

    def origin(self, module, name):
        while (module, name) in self.imported and (module, name) not in self.code:
            module, name = self.imported[module, name]
        return module, name

    @lru_cache(maxsize=None)
    def facts(self, definition):
        """-> the sum of its code, the definitions that it names, the modules that it hands on, the words of its texts"""
        module = definition[0]
        named, handed, words, opened = {(module, '')}, set(), set(), set()
        for statement in self.code[definition]:
            for node in ast.walk(statement):                # parents come before their children
                if isinstance(node, ast.FunctionDef) and ast.get_docstring(node) is not None:
                    node.body = node.body[1:]
                elif isinstance(node, ast.Attribute) and isinstance(node.value, ast.Name):
                    other, name = self.origin(module, node.value.id)
                    if name is None:
                        named.add(self.origin(other, node.attr))
                        opened.add(node.value)
                elif isinstance(node, ast.Name) and node not in opened:
                    other, name = self.origin(module, node.id)
                    if name is None:
                        handed.add(other)
                    elif name == 'globals':
                        named |= {(module, own) for own in self.names[module]}
                    else:
                        named.add((other, name))
                elif isinstance(node, ast.Constant) and isinstance(node.value, str):
                    words.update(WORD.findall(node.value))
        text = ''.join(map(ast.dump, self.code[definition]))
        return hashlib.sha256(text.encode()).digest(), (named & self.code.keys()) - {REGISTRY}, handed, words

    def key(self, painters, words):
        """One value for all code that these painters, each (module, name), can reach with these words."""
        text = ' '.join(words)
        models = {self.origin(*pair) for pair in re.findall(r'([A-Za-z_]\w*)\.(\w+)', text)} & self.code.keys()
        return self.reach(frozenset({*painters, *models}), frozenset(WORD.findall(text)))

    @lru_cache(maxsize=None)
    def reach(self, roots, words):
        used, handed, words, open_ends = set(), set(), set(words), set(roots)
        while open_ends:
            while open_ends:
                definition = open_ends.pop()
                used.add(definition)
                _, named, modules, said = self.facts(definition)
                open_ends |= named - used
                handed |= modules
                words |= said
            open_ends = {self.origin(module, word) for module in handed for word in words} & self.code.keys() - used
        return hashlib.sha256(b''.join(self.facts(definition)[0] for definition in sorted(used))).hexdigest()
