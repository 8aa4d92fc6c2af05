// The engines and store modules that a session needs; they load while the sign-in form shows. An area is one line here.
import '#ui/about/engine/register.ts'
import '#ui/calls/engine/register.ts'
import '#ui/chat/engine/register.ts'
import '#ui/contacts/engine/register.ts'
import '#ui/crm/engine/register.ts'
import '#ui/notifications/engine/register.ts'
import '#ui/sms/engine/register.ts'
import '#ui/updates/engine/register.ts'
