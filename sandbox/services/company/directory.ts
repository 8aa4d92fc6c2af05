// The extension directory: who works here, and in which department.
import type {
  DepartmentRecordsReply,
  DepartmentsReply,
  ExtensionRecord,
  ExtensionsReply,
} from '#ui/session/directory.wire.ts'
import { departmentsOf, formerColleagues, type Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { Answer, Service } from '#sandbox/services/service.ts'

export function directory({ company }: Pbx): Service {
  return {
    requests: {
      extensions: (): Answer<ExtensionsReply> => ({
        extensions: company.everybody.map(toRecord),
        archived: formerColleagues,
      }),
      cmd_departments: (): Answer<DepartmentsReply> => ({ departments: company.departments }),
      cmd_departments_v2: (): Answer<DepartmentRecordsReply> => ({
        departments: company.departments.map((name, index) => ({ id: String(index + 1), name })),
      }),
    },
  }
}

function toRecord(person: Person): ExtensionRecord {
  return {
    user_id: person.userId,
    name: person.name,
    extension: person.extension,
    email: person.email,
    avatar: person.avatar,
    title: person.title,
    departments: departmentsOf(person),
    location: person.location,
    dnd: person.dnd,
    mobile_phones: person.mobilePhones,
    sms_did: person.smsNumbers?.[0]?.number ?? '',
    sms_numbers: person.smsNumbers ?? [],
    protocol: 'SIP',
    videosupport: false,
    voicemail: true,
    suspend: person.listing === 'suspended',
    show_in_app: person.listing !== 'hidden',
  }
}
