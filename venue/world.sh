# Builds the inside of a private world and runs the given program there (see venue/world).
set -e
PATH=$PATH:/usr/sbin:/sbin

# The network card of a box. WORLD says what this world is:
#   (empty)  a test's: the box's address and the venue's stand on the same card
#   room     the house around some boxes: a bridge with the venue's address and a phone's
#   box      one of those boxes: the house puts its card here
ip link set lo up
case "$WORLD" in
  room)
    card=venue0
    # With an address of its own: else it takes one from its cards, and another when a box goes.
    ip link add venue0 address 02:00:0a:0a:01:01 type bridge mcast_snooping 0
    ip addr add 10.10.1.1/24 dev venue0
    ip addr add 10.10.1.2/24 dev venue0  # the second video server
    ip addr add 10.10.1.50/24 dev venue0
    ;;
  box)
    card=eth0
    until ip link show eth0 >/dev/null 2>&1; do sleep 0.02; done
    ip addr add "$WORLD_ADDRESS/24" dev eth0
    # A PC would take in most of a song at once; a box has less memory for it.
    echo 4096 131072 1048576 >/proc/sys/net/ipv4/tcp_rmem || true
    ;;
  *)
    card=eth0
    ip link add eth0 type veth peer name venue0
    ip addr add 10.10.1.20/24 dev eth0
    ip addr add 10.10.1.1/32 dev eth0
    ip addr add 10.10.1.2/32 dev eth0
    ip link set venue0 up
    ;;
esac
ip link set $card up
ip route add 224.0.0.0/4 dev $card
ip route add broadcast 10.255.255.255 dev $card table local  # the debug log goes there
ip route add broadcast 255.255.255.255 dev $card table local

# The new tree is built over /mnt, which is there on every machine, and moved to its real places from there.
W=/mnt
mount -t tmpfs world "$W"

# Folders of the machine with room for the box's own files beside what stands there.
for folder in /home /usr/local /opt; do
  inside=$W$folder
  mkdir -p "$inside"
  for entry in "$folder"/* "$folder"/.[!.]*; do
    if [ -L "$entry" ]; then
      cp -P "$entry" "$inside"
    elif [ -d "$entry" ]; then
      mkdir "$W$entry" && mount --rbind "$entry" "$W$entry"
    elif [ -e "$entry" ]; then
      touch "$W$entry" && mount --bind "$entry" "$W$entry"
    fi
  done
  mount --rbind "$inside" "$folder"
done
mkdir -p /home/data /usr/local/kavimor /opt/kavimor
echo "appmode=1" >/usr/local/kavimor/config.in  # a song's end starts the next one
if [ -n "$WORLD_FILES" ]; then  # what stands on a box's own disk
  cp -r "$WORLD_FILES/box/." /usr/local/kavimor
  cp -r "$WORLD_FILES/data/." /home/data 2>/dev/null || true  # the input method's; not there without word data
fi

# A copy of /etc: the box writes settings there. No link in it may lead back to the machine's own files.
mkdir -p "$W/etc"
cp -a /etc/. "$W/etc" 2>/dev/null || true
rm -rf "$W/etc/network" "$W/etc/resolv.conf"
cat /etc/resolv.conf >"$W/etc/resolv.conf" 2>/dev/null || true
if [ -n "$WORLD_SETTINGS" ]; then
  cp "$WORLD_SETTINGS" "$W/etc/network"
else
  echo "SERVER=10.10.1.1" >"$W/etc/network"
fi
mount --bind "$W/etc" /etc

mkdir -p "$W/dev/pts" "$W/dev/shm"
chmod 1777 "$W/dev/shm"
for n in null zero full random urandom tty; do
  touch "$W/dev/$n"
  mount --bind "/dev/$n" "$W/dev/$n"
done
mount -t devpts -o newinstance,ptmxmode=0666,mode=620 devpts "$W/dev/pts"
ln -s pts/ptmx "$W/dev/ptmx"
ln -s /proc/self/fd "$W/dev/fd"
ln -s /proc/self/fd/0 "$W/dev/stdin"
ln -s /proc/self/fd/1 "$W/dev/stdout"
ln -s /proc/self/fd/2 "$W/dev/stderr"
mkfifo "$W/dev/event0" "$W/dev/event2"  # the touch panel's and the keyboard's events
for line in $WORLD_SERIAL; do  # NAME=DEVICE: the other ends of the serial lines are the house's
  touch "$W/dev/${line%=*}"
  mount --bind "${line#*=}" "$W/dev/${line%=*}"
done
for input in "video0=$WORLD_CAMERA" "video1=$WORLD_HDMI"; do  # a device, or a clip in its place
  [ -n "${input#*=}" ] || continue
  touch "$W/dev/${input%%=*}"
  mount --bind "${input#*=}" "$W/dev/${input%%=*}"
done
mount --rbind "$W/dev" /dev

umount -l "$W"
if [ "$WORLD" = box ]; then PATH=$PATH:$(dirname "$0")/tools; fi  # commands of the board
if [ "$WORLD" = box ]; then cd /usr/local/kavimor; else cd "$PWD"; fi  # a box writes into its working folder
exec "$@"
