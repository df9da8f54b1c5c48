#!/usr/bin/env python3
"""Writes an XML text as other programs might: the same content in another shape.

foreign.py characters|quotes OUTPUT INPUT     with character references, or with single quotes where they fit

Attributes come in another order, and between them and the known children stand some that nobody knows, and comments.
"""
import sys
import xml.etree.ElementTree as ET
from xml.sax import parseString
from xml.sax.saxutils import XMLGenerator

shape, output, source = sys.argv[1:]
root = ET.parse(source).getroot()
for element in list(root.iter()):
    if element.attrib:  # the others may be lists, whose children all count
        element.attrib = {'Firmware': '7', **dict(reversed(element.items()))}
        children = sorted(element, key=lambda child: child.tag, reverse=True)
        element[:] = [ET.Comment(' <Old Id="1"/> '), ET.Element('Vendor', {'Id': '9'}), *children]
    element.text = '\n  '
with open(output, 'wb') as file:
    if shape == 'characters':
        ET.ElementTree(root).write(file, encoding='us-ascii', xml_declaration=True)
    else:
        parseString(ET.tostring(root), XMLGenerator(file, 'utf-8'))
