#include "support/backend/Homes.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>
#include <string>

namespace {

constexpr char kBuild[] = R"(set -e
mount -t tmpfs none /run
for place in internet first second first_too router1 router2; do
  ip netns add $place
  ip -n $place link set lo up
done
at() { ip netns exec "$@"; }

at internet ip link add net type bridge
at internet ip address add 203.0.113.1/24 dev net
at internet ip link set net up

router() {
  ip link add wan netns $1 type veth peer name $1 netns internet
  at internet ip link set $1 master net up
  at $1 ip address add 203.0.113.$2/24 dev wan
  at $1 ip link set wan up
  at $1 ip link add lan type bridge
  at $1 ip address add 192.168.1.1/24 dev lan
  at $1 ip link set lan up
  at $1 sh -c 'echo 1 > /proc/sys/net/ipv4/ip_forward'
  at $1 nft -f - <<RULES
    table ip home {
      chain in { type nat hook prerouting priority dstnat; }
      chain out { type nat hook postrouting priority srcnat; oifname wan masquerade;
        oifname lan ip saddr 192.168.1.0/24 ct status dnat masquerade; }
      chain pass { type filter hook forward priority filter; policy drop;
        ct state established,related accept; ct status dnat accept; iifname lan accept; }
      chain own { type filter hook input priority filter; policy drop;
        ct state established,related accept; iifname lan accept; }
    }
RULES
}
machine() {
  ip link add eth netns $1 type veth peer name $1 netns $2
  at $2 ip link set $1 master lan up
  at $1 ip address add 192.168.1.$3/24 dev eth
  at $1 ip link set eth up
  at $1 ip route add default via 192.168.1.1
}
router router1 11
router router2 12
machine first router1 2
machine first_too router1 3
machine second router2 2
)";

void Run(const std::string& script) {
  if (std::system(script.c_str()) != 0) {
    ADD_FAILURE() << "The homes cannot be built";
    std::abort();
  }
}

}  // namespace

Homes::Homes() {
  const std::string user = std::to_string(getuid()), group = std::to_string(getgid());
  if (unshare(CLONE_NEWUSER | CLONE_NEWNS | CLONE_NEWNET) != 0) std::abort();
  std::ofstream("/proc/self/setgroups") << "deny";
  std::ofstream("/proc/self/uid_map") << "0 " + user + " 1";
  std::ofstream("/proc/self/gid_map") << "0 " + group + " 1";
  Run(kBuild);
  Enter(kInternet);
}

void Homes::Enter(const char* place) {
  const int home = open((std::string("/run/netns/") + place).c_str(), O_RDONLY | O_CLOEXEC);
  if (setns(home, CLONE_NEWNET) != 0) std::abort();
  close(home);
}

void Homes::Forward(int port) {
  Run("ip netns exec router1 nft add rule ip home in ip daddr " + std::string(kOutsideAddress) +
      " udp dport " + std::to_string(port) + "-" + std::to_string(port + 1) +
      " dnat to 192.168.1.3");
}
