-- Debian's Prosody as the chat server of a meeting, on the loopback interface only. PORT and FOLDER come from the test.
run_as_root = true
data_path = ENV_FOLDER
pidfile = ENV_FOLDER .. "/pid"
certificates = ENV_FOLDER
log = { { levels = { min = "warn" }, to = "console" } }
modules_enabled = { "disco", "saslauth", "ping", "websocket", "vcard_legacy", "pep" }
modules_disabled = { "s2s" }
-- The passwords are the sandbox's, which checks them in all other tests.
authentication = "insecure"
insecure_open_authentication = "Yes please, I know what I'm doing!"
c2s_require_encryption = false
allow_unencrypted_plain_auth = true
c2s_ports = {}
http_ports = { tonumber(ENV_PORT) }
http_interfaces = { "127.0.0.1" }
https_ports = {}
consider_websocket_secure = true
cross_domain_websocket = true
http_default_host = "meet.test"
VirtualHost "meet.test"
Component "muc.meet.test" "muc"
  restrict_room_creation = false
  muc_room_locking = false
Component "upload.meet.test" "http_file_share"
  http_host = "meet.test"
