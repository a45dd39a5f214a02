"""Where the smart-device service keeps the files of schemes."""
from replies import reply


@reply("INTEL_GETFILEURL", port=11208)
def scheme_file(venue, asked):
    return b"http://10.10.1.1/SmartDevices/scheme.conf"
