// Files that can run code when the system opens them, and the question before it does.
import { savableName } from '#ui/files/fileNames.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { useConfirmDialog } from '#ui/kit/dialogs/useConfirmDialog.ts'

const maliciousExtensions: readonly string[] =
  `.7z .accda .accdb .accde .accdr .ace .ade .adp .app .appimage .appinstaller .application .appref-ms
  .appx .appxbundle .arj .asax .asd .ashx .asp .aspx .b64 .bas .bash .bat .bgi .bin .btm .bz .bz2 .bzip
  .bzip2 .cab .cer .cfg .chi .chm .cla .class .cmd .com .command .cpi .cpio .cpl .crt .crx .csh .deb .der
  .desktop .desktopthemefile .diagcab .diagcfg .diagpkg .dll .dmg .doc .docm .docx .dotm .drv .eml .exe
  .fileloc .fon .fxp .gadget .grp .gz .gzip .hlp .hta .htc .htm .html .htt .ics .img .inetloc .inf .ini
  .ins .inx .iqy .iso .isp .isu .jar .jnlp .job .js .jse .ksh .lha .library-ms .lnk .local .lz .lzh .lzma
  .mad .maf .mag .mam .manifest .maq .mar .mas .mat .mav .maw .mda .mdb .mde .mdt .mdw .mdz .mht .mhtml
  .mmc .mpkg .msc .msg .msh .msh1 .msh1xml .msh2 .msh2xml .mshxml .msi .msix .msixbundle .msm .msp .mst
  .msu .ocx .odt .one .onepkg .onetoc .onetoc2 .ops .oxps .oxt .paf .partial .pcd .pdf .pif .pkg .pl .plg
  .pol .potm .ppam .ppkg .ppsm .ppt .pptm .pptx .prf .prg .ps1 .ps1xml .ps2 .ps2xml .psc1 .psc2 .psm1 .pst
  .py .pyc .pyw .pyz .pyzw .r00 .r01 .r02 .r03 .rar .rb .rdp .reg .rels .rev .rgs .rpm .rtf .run .scf
  .scpt .scr .sct .search-ms .settingcontent-ms .settingscontent-ms .sh .shb .sldm .slk .svg .swf .sys
  .tar .tbz .tbz2 .terminal .tgz .tlb .tool .url .uue .vb .vbe .vbs .vbscript .vdx .vhd .vhdx .vsdm .vsdx
  .vsmacros .vss .vssm .vssx .vst .vstm .vsto .vstx .vsw .vsx .vtx .wbk .webarchive .website .wml
  .workflow .ws .wsc .wsf .wsh .xar .xbap .xdp .xlam .xll .xlm .xls .xlsb .xlsm .xlsx .xltm .xlw .xml .xnk
  .xps .xrm-ms .xsd .xsl .xxe .xz .z .zip .zsh`.split(/\s+/)

function hasMaliciousExtension(fileName: string): boolean {
  const dot = fileName.lastIndexOf('.')
  return dot >= 0 && maliciousExtensions.includes(fileName.slice(dot).toLowerCase())
}

/** Whether a file can run code, by its own name or by the one that it gets on the disk. */
export const isUnsafeFile = (fileName: string): boolean =>
  hasMaliciousExtension(fileName) || hasMaliciousExtension(savableName(fileName))

/** Asks before an unsafe file is opened. True at once for a user who chose not to be asked again. */
export const confirmUnsafeFile = (): Promise<boolean> =>
  useConfirmDialog().confirm({
    title: t('chat.unsafe-file-detected'),
    description: t('chat.open-message-warning'),
    confirmLabel: t('chat.open-anyway'),
    confirmVariant: 'warning',
    confirmWidth: 110,
    rememberKey: 'download-unsafe-file',
  })
