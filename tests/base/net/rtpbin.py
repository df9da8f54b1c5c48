"""GStreamer's rtpbin as the other side of an RTP session that carries sound. It prints its two ports, takes those of
the other side as a line "MEDIA REPORTS" and plays. Further lines, each answered by one:
    sent             what it has played, in hex
    heard COUNT      what has come, in hex, once there are so many bytes
    reports          what the other side has reported, once that has said goodbye
"""
import sys
import threading

import gi
gi.require_version('Gst', '1.0')
from gi.repository import Gst  # noqa: E402

PIPELINE = '''
rtpbin name=bin latency=20
audiotestsrc is-live=true samplesperbuffer=160 ! audio/x-raw,rate=8000,channels=1 ! alawenc
    ! identity name=sent signal-handoffs=true ! rtppcmapay seqnum-offset=65500 timestamp-offset=4294960000
    ! bin.send_rtp_sink_0
bin.send_rtp_src_0 ! udpsink name=media host=127.0.0.1 async=false
bin.send_rtcp_src_0 ! udpsink name=reports host=127.0.0.1 sync=false async=false
udpsrc name=media_in address=127.0.0.1 port=0
    caps="application/x-rtp,media=audio,payload=8,clock-rate=8000,encoding-name=PCMA" ! bin.recv_rtp_sink_0
udpsrc name=reports_in address=127.0.0.1 port=0 caps=application/x-rtcp ! bin.recv_rtcp_sink_0
bin. ! rtppcmadepay ! fakesink name=heard signal-handoffs=true sync=false async=false
'''


class Peer:
    def __init__(self):
        Gst.init(None)
        self.pipeline = Gst.parse_launch(PIPELINE)
        self.bytes = {'sent': b'', 'heard': b''}
        self.changed, self.has_left = threading.Condition(), False
        for name in self.bytes:
            self.find(name).connect('handoff', self.keep, name)
        self.find('bin').connect('on-bye-ssrc', self.note_goodbye)
        self.pipeline.set_state(Gst.State.READY)
        self.session = self.find('bin').emit('get-internal-session', 0)
        self.session.set_property('rtcp-min-interval', 100 * Gst.MSECOND)

    def find(self, name):
        return self.pipeline.get_by_name(name)

    def keep(self, _, buffer, *others):
        with self.changed:
            self.bytes[others[-1]] += buffer.extract_dup(0, buffer.get_size())
            self.changed.notify_all()

    def note_goodbye(self, *_):
        with self.changed:
            self.has_left = True
            self.changed.notify_all()

    def play(self, media, reports):
        self.find('media').set_property('port', int(media))
        self.find('reports').set_property('port', int(reports))
        self.pipeline.set_state(Gst.State.PLAYING)

    def look(self):
        """How many packets it says to have sent, how many it misses, and whether it names a report that it heard."""
        stats = self.session.get_property('stats')  # owns what follows
        for source in stats.get_value('source-stats'):
            if not source.get_value('internal'):
                count, lost, last = map(source.get_value, ('sr-packet-count', 'rb-packetslost', 'rb-lsr'))
                return f'sent {count}, missed {lost}, heard {last != 0}'
        return 'nothing'


def main():
    peer = Peer()
    peer.pipeline.set_state(Gst.State.PAUSED)
    print(*(peer.find(name).get_property('port') for name in ('media_in', 'reports_in')), flush=True)
    peer.play(*sys.stdin.readline().split())
    for line in sys.stdin:
        order, *count = line.split()
        with peer.changed:
            if order == 'heard':
                peer.changed.wait_for(lambda: len(peer.bytes['heard']) >= int(count[0]), 10)
            elif order == 'reports':
                peer.changed.wait_for(lambda: peer.has_left, 10)
        print(peer.look() if order == 'reports' else peer.bytes[order].hex(), flush=True)
    peer.pipeline.set_state(Gst.State.NULL)


main()
