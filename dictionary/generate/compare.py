"""How the records of the older generation are compared and put in order."""
from entries import BY_HAND


def has_own(struct):
    return any('operator==' in text for text, _ in struct.methods)


def equality(struct):
    if has_own(struct) or BY_HAND in struct.words:
        return ''
    same = [f'{struct.base}::operator==(other)'] if struct.base else []
    same += [f'quenor::equalsIgnoreCase({field.name}_, other.{field.name}_)' if 'nocase' in field.words else
             f'{field.name}_ == other.{field.name}_' for field in compared(struct)]
    given = 'other' if same else ''
    all_same = ' &&\n           '.join(same) or 'true'
    return f'bool {struct.name}::operator==(const {struct.name}& {given}) const {{\n    return {all_same};\n}}\n'


def compared(struct):
    return [field for field in struct.fields if 'uncompared' not in field.words]


def order(struct):
    if 'ordered' not in struct.words:
        return ''
    fields = [f'quenor::order{"IgnoringCase" * ("nocase" in field.words)}({field.name}_, other.{field.name}_)'
              for field in compared(struct)]
    all_fields = ',\n                             '.join(fields)
    return (f'bool {struct.name}::operator<(const {struct.name}& other) const {{\n'
            f'    return quenor::isBefore({{{all_fields}}});\n}}\n')
