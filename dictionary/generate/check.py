"""Refuses entries that can't be right, each at its file and line, before any C++ is made of them."""
from entries import BY_HAND, FRACTIONS, NUMBERS, OLDER_FIELD_WORDS, WHOLE, Mistake


def check(structs):
    """The structs by name."""
    resolve_forms(structs)
    by_name = check_names(structs)
    for struct in structs:
        check_base(struct, by_name)
        for field in struct.fields:
            check_field(struct, field, by_name)
        check_order(struct, by_name)
        check_places(struct, by_name)
    check_cycles(by_name)
    for struct in structs:
        check_body(struct, by_name)
    return by_name


def resolve_forms(structs):
    """A field may name another form of a struct in place of the struct."""
    owners = {form.name: struct.name for struct in structs for form in struct.forms}
    for field in (field for struct in structs for field in struct.fields):
        if field.type in owners:
            field.form, field.type = field.type, owners[field.type]


def check_names(structs):
    by_name, by_number, by_wire_name = {}, {}, {}
    for struct in structs:
        keys = [(by_name, struct.name, 'name')]
        if struct.number and 'nested' not in struct.words:
            keys.append((by_number, struct.number, 'number'))
            if 'by-number' not in struct.words:
                keys.append((by_wire_name, struct.wire_name, 'name on the wire'))
        for table, key, what in keys:
            if key in table:
                raise Mistake(f'{struct.place}: the {what} {key} belongs to {table[key].name} at {table[key].place}')
            table[key] = struct
    return by_name


def check_base(struct, by_name):
    if struct.base and struct.base not in by_name:
        raise Mistake(f'{struct.place}: unknown base {struct.base}')
    if struct.base and by_name[struct.base].base:
        raise Mistake(f'{struct.place}: the base {struct.base} has a base itself')


def check_field(struct, field, by_name):
    def refuse(why):
        raise Mistake(f'{field.place}: {field.name} {why}')

    if field.kind in ('record', 'records') and field.type not in by_name:
        raise Mistake(f'{field.place}: unknown type {field.type}')
    if struct.number and OLDER_FIELD_WORDS & field.words.keys():
        refuse(f'has "{min(OLDER_FIELD_WORDS & field.words.keys())}", which only the older generation has')
    if field.width and field.type not in ('text', 'bytes') and (struct.number or field.kind != 'records'):
        refuse('has a width, which only texts have')
    if field.kind == 'bytes' and not field.width:
        refuse('needs the number of its bytes')
    if field.kind == 'valueSet' and field.type != 'text':
        refuse('is a set, which holds only texts')
    if field.kind == 'csv' and field.type not in {**WHOLE, **FRACTIONS}:
        refuse('is comma-separated, which only numbers can be')
    if field.kind == 'values' and field.type == 'bytes':
        refuse('can\'t be a list')
    if field.default and field.kind not in (*NUMBERS, 'text', 'values'):
        refuse('can\'t have a value of its own in a fresh message')
    absent = field.words.get('absent')
    number = field.type if field.kind == 'values' else field.kind
    if absent and (number not in (*WHOLE, *FRACTIONS, 'bool') or not absent.lstrip('-').isdigit()):
        refuse('can\'t have this value when it is absent: only truth values and numbers can, and whole ones')
    if {'cut', 'prose'} & field.words.keys() and not field.width:
        refuse('can\'t be cut without a width')
    if 'times' in field.words and field.kind not in FRACTIONS:
        refuse('has "times", which is for fractions')
    if 'counted' in field.words and field.kind != 'text':
        refuse('has "counted", which is for texts')
    if 'inplace' in field.words and field.kind not in ('record', 'records', 'values'):
        refuse('has "inplace", which is for lists and structs')


def check_order(struct, by_name):
    """Structs are ordered by what they hold."""
    for field in struct.fields if 'ordered' in struct.words else []:
        held = by_name.get(field.type)
        if held and 'uncompared' not in field.words and not {'ordered', BY_HAND} & held.words.keys():
            raise Mistake(f'{field.place}: {struct.name} is ordered, but {field.type} isn\'t')


def check_places(struct, by_name):
    """No two fields have one name, in the class or on the wire."""
    names, places = {}, {}
    inherited = by_name[struct.base].fields if struct.base else []
    for field in inherited + struct.fields:
        if field.name in names:
            raise Mistake(f'{field.place}: a second {field.name}; the first is at {names[field.name]}')
        names[field.name] = field.place
        if 'noxml' in field.words or field.xml == '.' or (field in inherited and 'inner' in struct.words):
            continue
        place = ('/'.join(field.path), field.is_child, field.xml if field.path == ['.'] else '')
        if place in places:
            raise Mistake(f'{field.place}: {field.name} stands where {places[place]} does in the XML')
        places[place] = field.name


def uses(struct):
    """The structs that must be known before this one."""
    return ([struct.base] if struct.base else []) + [f.type for f in struct.fields if f.kind in ('record', 'records')]


def check_cycles(by_name):
    done = set()

    def visit(name, above):
        if name in above:
            raise Mistake(f'{by_name[name].place}: {name} holds itself: {" > ".join(above + [name])}')
        if name not in done:
            for used in uses(by_name[name]):
                visit(used, above + [name])
            done.add(name)

    for name in by_name:
        visit(name, [])


def check_body(struct, by_name):
    """A binary body holds only what has one meaning in bytes."""
    own = {field.name: field for field in struct.fields}
    for form in struct.forms:
        for name in (part.strip('[]').partition('=')[0] for part in form.fields):
            if name not in own:
                raise Mistake(f'{form.place}: {struct.name} has no {name}')
    if struct.body is None or struct.body == [BY_HAND]:
        return
    if not struct.body:
        raise Mistake(f'{struct.place}: a body stands behind the fields')
    for name in struct.body:
        if name not in own:
            raise Mistake(f'{struct.place}: the body names {name}, which {struct.name} doesn\'t have')
        if struct.body.count(name) > 1:
            raise Mistake(f'{struct.place}: the body names {name} twice')
        if not has_bytes(own[name], by_name):
            raise Mistake(f'{own[name].place}: {name} has no binary form, but the body of {struct.name} needs one')


def has_bytes(field, by_name):
    if field.kind in ('record', 'records'):
        return by_name[field.type].body is not None
    if field.kind in FRACTIONS:
        return 'times' in field.words
    if field.kind in ('text', 'values') and field.type == 'text':
        return field.width > 0 or 'counted' in field.words
    return field.kind in NUMBERS or field.kind == 'bytes' or (field.kind == 'values' and field.type in WHOLE)
