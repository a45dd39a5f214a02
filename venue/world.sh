# Builds the inside of a private world and runs the given program there (see venue/world).
set -e
PATH=$PATH:/usr/sbin:/sbin
ip link set lo up
ip link add eth0 type veth peer name venue0
ip addr add 10.10.1.20/24 dev eth0
ip link set eth0 up
ip link set venue0 up
ip route add 224.0.0.0/4 dev eth0
W=$(mktemp -d)
mount -t tmpfs world "$W"
rmdir_after="$W"
mkdir -p "$W/etc" "$W/dev/pts" "$W/dev/shm" "$W/home" "$W/usr_local_kavimor"
cp -a /etc/. "$W/etc" 2>/dev/null || true
rm -rf "$W/etc/network"
echo "SERVER=10.10.1.1" >"$W/etc/network"
mount --bind "$W/etc" /etc
for n in null zero full random urandom tty; do
  touch "$W/dev/$n"
  mount --bind "/dev/$n" "$W/dev/$n"
done
mount -t devpts -o newinstance,ptmxmode=0666,mode=620 devpts "$W/dev/pts"
ln -s pts/ptmx "$W/dev/ptmx"
ln -s /proc/self/fd "$W/dev/fd"
mkfifo "$W/dev/event0"
mount --rbind "$W/dev" /dev
exec "$@"
