import { late } from '@/runtime/late'

// Loaded on demand: choosing, converting and sending files takes a while anyway.
export const {
  chooseImage,
  chooseVideo,
  chooseAudio,
  chooseFile,
  chooseMedia,
  chooseFileWeb,
  compressImage,
  compressVideo,
  getFileInfo,
  previewImage,
  saveFile,
  reqStoragePermission,
  upload,
} = late(() => import('../later'))
