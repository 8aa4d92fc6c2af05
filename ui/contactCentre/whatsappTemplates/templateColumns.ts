// The columns of the table of WhatsApp templates.
import { h } from 'vue'
import type { WhatsAppTemplate } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import { OmniTemplateStatus } from '#ui/contactCentre/omni.wire.ts'
import TemplateMenu from '#ui/contactCentre/whatsappTemplates/TemplateMenu.vue'
import TemplateStatus from '#ui/contactCentre/whatsappTemplates/TemplateStatus.vue'
import TemplateText from '#ui/contactCentre/whatsappTemplates/TemplateText.vue'
import { getWhatsAppLanguages, t } from '#ui/foundation/internationalisation.ts'
import { getLanguageFullName } from '#ui/foundation/texts/languages.ts'
import type { TableColumn } from '#ui/tables/columns.ts'
import { checkboxFilter } from '#ui/tables/filters/filterFunctions.ts'
import { FilterType } from '#ui/tables/filters/filterValues.ts'

export interface TemplateRow extends WhatsAppTemplate {
  id: string
}

export const templateColumns = (onPreview: (template: TemplateRow) => void): TableColumn<TemplateRow>[] => [
  {
    id: 'title',
    header: t('cc.whatsapp-templates.column-title'),
    accessorFn: ({ title }) => title,
    enableColumnFilter: false,
    minSize: 150,
  },
  {
    id: 'text',
    header: t('cc.whatsapp-templates.column-template'),
    accessorFn: ({ text }) => text,
    cell: ({ text }) => h(TemplateText, { text }),
    enableColumnFilter: false,
    // The text gets the room that the other columns leave.
    minSize: 200,
  },
  {
    id: 'status',
    header: t('cc.whatsapp-templates.column-status'),
    accessorFn: ({ status }) => status,
    cell: ({ status }) => h(TemplateStatus, { status }),
    filterFn: checkboxFilter,
    enableResizing: false,
    size: 140,
    meta: {
      filterType: FilterType.CHECKBOX,
      filterTitle: t('cc.whatsapp-templates.column-status'),
      uniqueValues: Object.values(OmniTemplateStatus).map((status) => ({
        id: status,
        value: t(`cc.whatsapp-templates.status.${status}`),
      })),
    },
  },
  {
    id: 'language',
    header: t('common.language'),
    accessorFn: ({ language }) => language,
    cell: ({ language }) => getLanguageFullName(language),
    enableSorting: false,
    filterFn: checkboxFilter,
    enableResizing: false,
    size: 170,
    meta: {
      filterType: FilterType.CHECKBOX,
      filterTitle: t('common.language'),
      uniqueValues: getWhatsAppLanguages().map((code) => ({ id: code, value: getLanguageFullName(code) })),
    },
  },
  {
    id: 'actions',
    header: t('dashboard.actions'),
    cell: (template) => h(TemplateMenu, { template, onPreview: () => onPreview(template) }),
    enableResizing: false,
    size: 80,
    meta: { pinned: 'right' },
  },
]
