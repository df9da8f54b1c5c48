"""Which of this machine's adapters has an address. Tables are read once; an address that is in none is looked for
again."""
import functools
import json
import subprocess


@functools.cache
def list_addresses():
    answer = subprocess.run(['ip', '-json', 'address'], check=True, capture_output=True).stdout
    return {address['local']: adapter['ifindex'] for adapter in json.loads(answer)
            for address in adapter['addr_info'] if 'local' in address}


def find_adapter(address):
    """Its number, or 0."""
    address = address.partition('%')[0]
    if address not in list_addresses():
        list_addresses.cache_clear()
    return list_addresses().get(address, 0)
